#include "core/storage/decided_objects.h"

#include "core/database.h"

using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

class Search {
public:
    Search(const StorageTable& table, ClientView& view, const UIDList& formerUIDs,
           std::unordered_set<const iDBObject*>& taken)
        : m_table(table), m_view(view), m_formerUIDs(formerUIDs), m_taken(taken)
    {
    }

    void Find(std::vector<Sought>& all, iDBObject* (Search::*find)(const Sought&))
    {
        m_passed.clear();
        for (Sought& each : all)
            if (!each.object)
                if (iDBObject* const found = (this->*find)(each); found && m_taken.insert(found).second)
                    each.object = found;
    }

    // So far, others may only have spoken of an object that clients name.
    iDBObject* ByUID(const Sought& sought)
    {
        iDBObject* const bearer =
            sought.goesByUID ? m_view.design.GetObject()->GetByUID(m_table.type.id, *sought.uid) : nullptr;
        const bool isThere =
            bearer && ClientUIDOf(*bearer) && (sought.name.empty() || !ClientNameOf(m_table, *bearer).empty());
        return isThere ? bearer : nullptr;
    }

    iDBObject* ByPath(const Sought& sought)
    {
        // Without its owner, the name tells all: no two objects share it.
        if (m_table.qualifier && !sought.owner && sought.goesByPath)
            return m_view.design.GetObject()->GetByName(m_table.type.id, sought.name.c_str());
        iDBObject* only = nullptr;
        const bool wasNumbered = sought.uid.value_or(FirstOwnUID) < FirstOwnUID;
        for (int count = 0; const auto& [key, object] : Called(sought)) {
            const auto uid = object ? ClientUIDOf(*object) : std::nullopt;
            if (object && wasNumbered && !uid) // one of the host's own
                continue;
            if (++count > 1 || (sought.goesByUID && uid && m_formerUIDs.Holds(*uid)))
                return nullptr;
            only = object;
        }
        return only;
    }

    // What the host has made may be there already, from a file.
    iDBObject* ByItem(const Sought& sought)
    {
        iDBObject* const last = m_view.LastIn(m_table.type, sought.item->GetName());
        return last && IsOwn(*last) ? last : nullptr;
    }
    iDBObject* NextOwn(const Sought& sought) { return Next(sought, IsOwn); }
    iDBObject* NextSent(const Sought& sought)
    {
        return Next(sought, [&](const iDBObject& object) { return !m_view.doomed.contains(&object); });
    }

private:
    // A file doesn't tell who has made its objects, but what clients have sent has their UIDs.
    static bool IsOwn(const iDBObject& object) { return object.IsMadeByHost() || !IsNumberedByClient(object); }

    ClientView::Namesakes Called(const Sought& sought) const
    {
        const ClientView::Namesakes all = m_view.Called(m_table.type, ClientKeyOf(sought.name, sought.owner));
        return sought.goesByPath ? all : ClientView::Namesakes();
    }

    template <class Condition> iDBObject* Next(const Sought& sought, Condition fits)
    {
        const ClientView::Namesakes all = Called(sought);
        if (all.empty())
            return nullptr;
        std::ptrdiff_t& passed = m_passed[all.front().key];
        for (; passed < std::ssize(all); ++passed)
            if (iDBObject* const object = all[passed].object; object && !m_taken.contains(object) && fits(*object))
                return object;
        return nullptr;
    }

    const StorageTable& m_table;
    ClientView& m_view;
    const UIDList& m_formerUIDs;
    std::unordered_set<const iDBObject*>& m_taken;
    std::unordered_map<std::size_t, std::ptrdiff_t> m_passed; // of those with one key
};

} // namespace

void FindDecided(const StorageTable& table, ClientView& view, const UIDList& formerUIDs, bool areSent,
                 std::vector<Sought>& all, std::unordered_set<const iDBObject*>& taken)
{
    Search search(table, view, formerUIDs, taken);
    search.Find(all, &Search::ByUID);
    if (areSent)
        return search.Find(all, &Search::ByPath);
    search.Find(all, &Search::ByItem);
    search.Find(all, &Search::NextOwn);
    search.Find(all, &Search::NextSent);
}

} // namespace sdb
