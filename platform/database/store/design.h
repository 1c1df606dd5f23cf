#pragma once

#include "platform/core/attempts.h"
#include "platform/core/container.h"
#include "platform/database/list_decisions.h"
#include "platform/database/store/child_names.h"
#include "platform/database/store/news.h"
#include "platform/database/store/population.h"
#include "platform/database/store/stackup.h"

#include <memory>
#include <unordered_map>
#include <vector>

namespace qor_ns::SDBAIF {

// The root of one design: the objects of each type, and those who want to know what happens to them.
class Design final : public iDatabase {
public:
    ~Design() override;

    // Texts, shapes and all else that outgrows an object.
    Blocks& GetBlocks() { return m_blocks; }
    // The lists of children, apart from the rest: a walk that leads from list to list finds them closer together.
    Blocks& GetLists() { return m_lists; }
    ChildNames& GetChildNames() { return m_childNames; }
    Stackups& GetStackups() { return m_stackups; }
    // Null for an unknown id.
    Population* Of(const DBUID* type) const { return type ? Of(type->id) : nullptr; }
    Population* Of(int type) const;
    template <class Visit> void ForEachPopulation(Visit visit) const
    {
        for (const auto& population : m_populations)
            if (population)
                visit(*population);
    }

    // Deletes the object with the children and links that go with it.
    void DeleteWithFollowers(Object& object);

    void Send(Object& object, const SCL::iEventMask* mask, int event);
    // A round of news lasts until listeners have heard of everything. Till then they know a dead object by its place.
    std::uint32_t GetNewsRound() const { return m_newsRound; }
    bool HasNewsSince(std::uint32_t round) const { return round == m_newsRound && HasNews(); }

    // The followers of the objects that the parent holds in the relation, or of all objects of a type.
    using Source = SCL::tEvent<SCL::iEvent>;
    Source& FollowersOf(int id, const Object* parent);
    bool IsWatched() const { return !m_followers.empty(); }
    // For operations: tell them. Without an object nothing happens.
    void Tell(int id, SCL::iContainer::EEvent event, iDBObject* object, const Object* parent = nullptr);
    // The same for the followers of the object's type, and those of its parents.
    void TellOfChange(Object* object);
    // An operation of its own: also tells the lists of the children that answer something else now.
    void TellOfValue(Object& object, int property);

    Attachments& GetAttachments() { return m_attachments; }

    // The type of all children that a relation has held so far, or Mixed.
    static constexpr int Mixed = -1;
    int ChildType(int relation) const
    {
        return std::size_t(relation) < m_childTypes.size() ? m_childTypes[relation] : 0;
    }
    void NoteChildType(int relation, int type)
    {
        if (ChildType(relation) != type)
            NoteOtherChildType(relation, type);
    }

    unsigned AddRef(const void*) override { return ++m_references; }
    unsigned Release(const void*) override;

    bool AssignID(DBUID* id, bool reserved) override;
    bool FindID(DBUID* id) const override;
    iDBObject* Create(const DBUID* type) override;
    void Clear() override;
    iDBObject* GetByUID(const DBUID* type, std::int64_t uid) const override;
    bool GetNextUID(const DBUID* type, std::int64_t& uid) override;
    int GetTypesCount() const override;
    void DeclareRelation(const DBUID* relation, const RelationFacts& facts) override;
    void DeclareTransient(const DBUID* property) override;
    void DeclareNote(const DBUID* property) override;

    SCL::iEvent* EventsOf(const DBUID* type) override;
    SCL::iEvent* DeletionsOf(const DBUID* type) override;
    bool EnableNotifications(bool enable, bool notifyAll) override;
    void NotifyAll() override;
    SCL::iEvent* ChangesOf(const DBUID* id) override;

    ListDecisions& GetListDecisions() override { return m_listDecisions; }
    iGeomStackup* GetGeomStackup(const char* name, bool create) override;

    iDatabase* GetDatabase() const override { return const_cast<Design*>(this); }
    // The attachments of the design as a whole.
    bool AddAttachment(const DBUID* key, SCL::iObject* attachment) override;
    SCL::iObject* GetAttachment(const DBUID* key) const override;
    bool RemoveAttachment(const DBUID* key) override;

    std::int64_t GetCount(const DBUID* type) const override;
    iDBObject* GetChild(const DBUID* type, std::int64_t position) const override;
    iDBObject* GetByName(const DBUID* type, const char* name) const override;
    iDBObject* GetByKnownName(const DBUID* type, const char* name) const override;

private:
    // By the parent; a type has one source.
    struct Followers {
        std::unordered_map<std::uint64_t, Source> sources;
        std::size_t limit = 16; // when it is reached, those without listeners go
    };

    Population& PopulationOf(int type);
    void NoteOtherChildType(int relation, int type);
    // Never the same for two parents at one place.
    static std::uint64_t HolderOf(const Object* parent)
    {
        return parent ? std::uint64_t(parent->Number()) << 32 | parent->Generation() : 0;
    }
    bool IsWatched(int id) const { return std::size_t(id) < m_followers.size() && m_followers[id]; }
    // Null where nobody listens.
    Source* FindFollowers(int id, std::uint64_t holder) const;
    bool HasNews() const { return m_tellings || !m_news.IsEmpty(); }
    void TellListeners() override;
    void CallListeners(Source& source, int event, iDBObject* object, const SCL::iEventMask* mask);
    void Remove(Object& object);

    Blocks m_blocks;
    Blocks m_lists;
    std::vector<std::unique_ptr<Population>> m_populations; // by type id
    std::vector<int> m_childTypes;                          // by relation id; 0 where there was no child yet
    ChildNames m_childNames;
    Stackups m_stackups{*this};
    Attachments m_attachments;
    std::vector<std::unique_ptr<Followers>> m_followers; // by type or relation id; null until there are some
    News m_news;
    bool m_isNewsLost = false; // there was no memory to keep some
    int m_tellings = 0;        // under way, one within the other
    std::uint32_t m_newsRound = 0;
    bool m_notifying = true;
    unsigned m_references = 0;
    ListDecisions m_listDecisions;
};

} // namespace qor_ns::SDBAIF
