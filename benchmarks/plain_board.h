#pragma once

#include "benchmarks/board_plan.h"

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// The board as an ordinary program would hold it. The ratios compare with it.
struct PlainBoard {
    PlainBoard() = default;
    explicit PlainBoard(const BoardPlan& plan);

    // Both answer the sum of the UIDs of the components that they reach.
    std::int64_t Walk() const; // from each net over its pins to their components
    std::int64_t Find(const std::vector<qor_ns::SYS_String>& componentNames) const;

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

        T* Add(const BoardPlan::Object& planned)
        {
            T* const object = objects.emplace_back(std::make_unique<T>()).get();
            object->uid = planned.uid;
            object->name = planned.name;
            byUid[object->uid] = object;
            byName[object->name] = object;
            return object;
        }
    };

    Table<Component> components;
    Table<Net> nets;
    Table<Pin> pins;
};
