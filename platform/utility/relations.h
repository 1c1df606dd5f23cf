#pragma once

namespace qor_ns {

// How the value of a property can stand to a given one.
enum class SCC_Relation { Equal, Different, Less, Greater, Contains };

// Kinds of values differ in how they are compared. Each has the first few relations.
enum class SCC_ValueKind { Flag, Choice, Number, Text };

constexpr int SCC_RelationCount(SCC_ValueKind kind)
{
    return kind == SCC_ValueKind::Text ? 5 : kind == SCC_ValueKind::Number ? 4 : 2;
}

// Walks the relations of a kind of value. A property that can't be compared has none.
class SCC_RelationsIter {
public:
    SCC_RelationsIter() = default;
    explicit SCC_RelationsIter(SCC_ValueKind kind) : m_count(SCC_RelationCount(kind)) {}

    bool GetNext(SCC_Relation& relation)
    {
        if (m_next == m_count)
            return false;
        relation = static_cast<SCC_Relation>(m_next++);
        return true;
    }

private:
    int m_count = 0;
    int m_next = 0;
};

} // namespace qor_ns
