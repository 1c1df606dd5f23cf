#pragma once

#include "benchmarks/board_plan.h"

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// The board as an ordinary program would hold it. The ratios compare with it.
class PlainBoard {
public:
    explicit PlainBoard(const BoardPlan& plan);

    // Both answer the sum of the UIDs of the components that they reach.
    std::int64_t Walk() const; // from each net over its pins to their components
    std::int64_t Find(const std::vector<qor_ns::SYS_String>& componentNames) const;

private:
    struct Pin;

    struct Component {
        std::int64_t uid = 0;
        std::string name;
        std::vector<Pin*> pins;
    };

    struct Net {
        std::int64_t uid = 0;
        std::string name;
        std::vector<Pin*> pins;
    };

    struct Pin {
        std::int64_t uid = 0;
        std::string name;
        Component* component = nullptr;
        Net* net = nullptr;
    };

    template <class T> struct Table {
        std::vector<std::unique_ptr<T>> objects;
        std::unordered_map<std::int64_t, T*> byUid;
        std::unordered_map<std::string, T*> byName;

        T* Add(const BoardPlan::Object& planned);
    };

    Table<Component> m_components;
    Table<Net> m_nets;
    Table<Pin> m_pins;
};
