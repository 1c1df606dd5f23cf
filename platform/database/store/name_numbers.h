#pragma once

#include "platform/database/store/index.h"

#include <map>
#include <set>
#include <string>

namespace qor_ns::SDBAIF {

// Finds free numbers for names of the form "A_(7)" among the objects of one type. Of a name with many numbers it
// remembers how far they are taken, so that the next search needn't try them all again.
class NameNumbers {
public:
    // The number that the object bears itself counts as free.
    std::int64_t LowestFree(Index<ByName>& names, const std::string& name, const Object& object);

    // To be called before an object loses its name.
    void Release(const Object& object)
    {
        if (!m_runs.empty())
            Release(object.Name());
    }

private:
    static constexpr std::int64_t Few = 16;

    // All numbers below the end are taken, but for those that have been released since, which may be.
    struct Run {
        std::int64_t end = 1;
        std::set<std::int64_t> released;
    };

    void Release(std::string_view numberedName);

    std::map<std::string, Run, std::less<>> m_runs;
};

} // namespace qor_ns::SDBAIF
