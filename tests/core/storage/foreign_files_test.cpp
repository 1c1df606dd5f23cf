/*
 * Loads randomly made files into a design that already holds randomly made client objects, and
 * checks that a load gives an object another name or owner only from an item with the object's own
 * UID. SaveEdited writes a file, Send plays the client, Read takes a snapshot, and
 * ExpectToSpareTheRest compares the snapshot with the design after the load. Read marks as sent
 * what the last Send noted, so Send has to come first. Objects are matched by address, so both
 * snapshots must come from the same design.
 */
#include "core/storage/object_item.h"
#include "schema/common/any_handle.h"
#include "schema/constraints/CsoConstraint.h"
#include "schema/constraints/CsoNetClass.h"
#include "schema/constraints/CsoPart.h"
#include "schema/constraints/CsoPartPin.h"
#include "tests/schema/client.h"
#include "tests/schema/documents.h"

#include <map>
#include <random>
#include <set>

using namespace documents;
using qor_ns::SYS_String;
using sdb::iDBObject;

namespace {

const sdb::TypeFacts* const Types[] = {&DVQ_CsoNetClass::Facts, &DVQ_CsoPart::Facts, &DVQ_CsoConstraint::Facts,
                                       &DVQ_CsoPartPin::Facts};

struct State {
    const sdb::TypeFacts& type;
    std::optional<std::int64_t> uid = {};
    SYS_String name = {};
    const iDBObject* owner = nullptr;
    bool isSent = false; // by a client
};
using States = std::map<iDBObject*, State>;

class ForeignFiles : public Documents {
protected:
    // Gives 0 to count - 1; count must not be 0. A plain remainder of mt19937 repeats for a seed
    // with any standard library, which uniform_int_distribution doesn't promise.
    int Below(int count) { return int(m_random() % unsigned(count)); }

    // Objects of a few names, each with a UID that another design may give to another object.
    void Send()
    {
        m_sent.clear();
        for (const sdb::TypeFacts* type : Types)
            for (int count = Below(6); count > 0; --count) {
                // At most five objects of a type share the UIDs 1 to 8, so numbers repeat within a
                // round and between files. A parent below may name a UID that nobody has sent.
                const DVQ_UID uid{1 + Below(8), type->code};
                design->OnModifyObject(uid);
                design->OnSetAttributeString(53, Names[Below(3)]);
                const sdb::TypeFacts* const owners[] = {nullptr, &DVQ_CsoNetClass::Facts, &DVQ_CsoPart::Facts};
                if (const sdb::TypeFacts* owner = owners[Below(3)])
                    design->OnAddParentRelation({1 + Below(8), owner->code});
                design->OnEndObjectUpdate();
                m_sent.insert(design->GetObject()->GetByUID(type->id, uid.id));
            }
    }

    // A file in which objects bear other names than their items.
    void SaveEdited()
    {
        Forget();
        Send();
        SaveAll();
        design->Load(tree.GetRoot());
        for (const auto& [object, state] : Read())
            if (Below(3) == 0)
                object->SetProp(state.type.Property("Name")->id, Names[Below(3)]);
        design->Save(tree.GetRoot(), false);
    }

    States Read() const
    {
        States states;
        for (const sdb::TypeFacts* type : Types)
            for (sdb::AnyHandle object(*type, nullptr); object.GetNext(design.get());) {
                iDBObject* const found = object.GetHandle();
                // State holds a reference and has no default constructor, so operator[] of the map
                // can't be used here.
                State& state = states.try_emplace(found, State{*type}).first->second;
                state.uid = sdb::SavedUID(*found);
                state.name = sdb::StoredName(*found);
                state.owner = sdb::SavedOwnerOf(sdb::StorageTable::Of(*type), *found);
                state.isSent = m_sent.contains(found);
            }
        return states;
    }

    // The UID in the item that the object was read from.
    std::optional<std::int64_t> UIDInTree(const iDBObject& object) const
    {
        iStorageItem* const section = tree.GetRoot()->GetChild(object.GetTypeID()->key);
        const iStorageItem* const item = section ? section->GetChild(sdb::LastItem(object).c_str()) : nullptr;
        const iStorageItem* const uid = item ? const_cast<iStorageItem*>(item)->GetChild("-UID") : nullptr;
        return uid ? std::optional(uid->GetInt64Attribute("value")) : std::nullopt;
    }

    // Asks for each kind of owner in the type's table, so a former owner still counts when another
    // one has joined it.
    static bool IsBelow(const iDBObject& owner, const iDBObject& object)
    {
        return std::ranges::any_of(sdb::StorageTable::Of(object).owners,
                                   [&](const auto& entry) { return object.GetParent(entry.id) == &owner; });
    }

    void ExpectToSpareTheRest(const States& before)
    {
        // The type is part of the key, as objects of different types may share a number.
        std::set<std::pair<const sdb::TypeFacts*, std::int64_t>> uids;
        for (const auto& [object, state] : Read()) {
            if (state.uid) {
                EXPECT_TRUE(uids.emplace(&state.type, *state.uid).second) << "two have the UID " << *state.uid;
            }
            const auto former = before.find(object);
            if (former == before.end())
                continue;
            const State& old = former->second;
            if (old.isSent) {
                EXPECT_EQ(old.uid, state.uid) << state.name;
            }
            // An object with UID 3 may turn from "a" to "b" only if its item says 3 too. Getting a
            // first name or a first owner is free to all.
            if ((!old.name.empty() && old.name != state.name) || (old.owner && !IsBelow(*old.owner, *object))) {
                EXPECT_EQ(old.uid, UIDInTree(*object)) << old.name << " became " << state.name;
            }
        }
    }

    std::mt19937 m_random;

private:
    static constexpr const char* Names[] = {"a", "b", "c"};
    std::set<const iDBObject*> m_sent;
};

} // namespace

TEST_F(ForeignFiles, TakeNamesAndOwnersOnlyFromTheBearersOfTheirUIDs)
{
    const Folder folder;
    const std::string first = folder / "first.xml";
    for (unsigned seed = 0; seed < 300 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        m_random.seed(seed);
        SaveEdited();
        // The next SaveEdited writes to the same tree, so the first file must be on disk by then.
        ASSERT_TRUE(tree.Save(first));
        SaveEdited();

        Forget();
        Send();
        States before = Read();
        design->Load(tree.GetRoot());
        ExpectToSpareTheRest(before);

        // m_sent is unchanged, so the client's objects must keep their UIDs through the second
        // load as well.
        before = Read();
        ASSERT_TRUE(tree.Load(first));
        design->Load(tree.GetRoot());
        ExpectToSpareTheRest(before);
    }
}
