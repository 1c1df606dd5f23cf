#pragma once

#include "core/storage/client_path.h"

#include <bitset>
#include <map>
#include <set>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

namespace sdb {

// The objects that the host has deleted, and that the next session would bring back.
class Deletions {
public:
    struct Deletion {
        const TypeFacts* type;
        std::string name = {}; // as clients knew the object
        std::optional<std::int64_t> uid = {};
        const TypeFacts* ownerType = nullptr; // null where the name tells all
        std::int64_t ownerUID = -1;
        bool isDecided = true; // on something that clients send or an inherited document has
        bool wasSent = false;  // in this session
        bool isVoid = false;   // taken back, or followed from another one. Clients are still known to have sent it
        bool isGone = false;   // a client has taken the object away, too, or what it belonged to
        bool isFormer = false; // decided in a former session, so the object goes each time that a client sends it
        bool hadNamesakes = false;
        SYS_String key = {}; // of one that no client had sent
        bool isOwn = false;  // made by users, so only a file that still has the object would bring it back

        ClientObject Owner(const qor_ns::SDBAIF::iDatabase& design) const
        {
            return FindClientObject(ownerType, ownerUID, design);
        }
        // The object, once a client has sent it again.
        iDBObject* SentAgain(const qor_ns::SDBAIF::iDatabase& design) const
        {
            return uid ? design.GetByUID(type->id, *uid) : nullptr;
        }
    };
    using Items = std::map<std::string, Deletion>; // by the item that the object had

    // What only a document tells isn't decided here.
    void Register(const TypeFacts& type, const std::string& item, bool isDecided);
    // By the item, or by the path that clients know now. Where several have it, all come back unless it tells the UID.
    void Withdraw(const TypeFacts& type, const std::string& path, const qor_ns::SDBAIF::iDatabase& design);
    void SetVoid(Deletion& deletion);
    // Of an object that goes or gets another item, for changes to a document that still has the former one.
    void KeepItemsOf(const iDBObject& object);
    // The next whole document lacks them.
    void ForgetItemsSaved();
    // An object that the host deletes, while it is still whole.
    void Enter(iDBObject& object);
    // The library takes away what a client has sent again, maybe under another name.
    void Follow(iDBObject& object);
    // Once clients take it away, too, its UID is free.
    void Free(const TypeFacts& type, std::int64_t uid) { SetAway(type, uid, false); }
    // Those of former sessions, of what clients have sent again. Answers whether there was any.
    bool Repeat(const qor_ns::SDBAIF::iDatabase& design);
    void Clear();

    // While clients only name the object.
    bool StaysAway(const TypeFacts& type, std::int64_t uid);
    const Items& Of(const TypeFacts& type) { return m_types[&type].items; }
    // Whether a former object had the item. What the end of a load takes away nobody has decided.
    bool HadItem(const TypeFacts& type, const std::string& item)
    {
        const OfOneType& known = m_types[&type];
        return known.itemsKept.contains(item) || known.itemsSaved.contains(item);
    }
    bool HasAny(const TypeFacts& type);
    // Null when there is none.
    Deletion* WithUID(const TypeFacts& type, std::int64_t uid);
    // What was deleted of the parts of an object.
    std::vector<Deletion*> PartsOf(const TypeFacts& type, std::int64_t uid) const;
    // Null also while the object is there.
    const Deletion* Find(const ClientObject& object)
    {
        return object.type && !object.object ? WithUID(*object.type, object.uid) : nullptr;
    }
    // Also of what ends with the session: of that, only the UID is kept.
    bool Has(const ClientObject& object)
    {
        return Find(object) || (object.type && !object.object && StaysAway(*object.type, object.uid));
    }
    // The names by which clients know them now.
    SYS_String NameOf(const Deletion& deletion, const qor_ns::SDBAIF::iDatabase& design);
    SYS_String NameOf(const ClientObject& object, const qor_ns::SDBAIF::iDatabase& design);
    // Whether it has one of what clients know by the name, within the owner where that counts.
    bool Holds(const TypeFacts& type, const SYS_String& name, const iDBObject* owner);

private:
    using Number = std::pair<const TypeFacts*, std::int64_t>; // the UID that clients have given an object of the type
    // The owner, the type, the name within the owner, and whether the deletion is void.
    using Place = std::tuple<Number, const TypeFacts*, std::string_view, int, Deletion*>;
    static Place PlaceOf(Deletion& deletion);
    struct OfOneType {
        Items items;
        std::unordered_map<std::int64_t, std::string> byUID; // maybe those of former ones, too
        // Of former objects: for good, and until the next whole document.
        std::unordered_set<std::string> itemsKept, itemsSaved;
        std::unordered_map<std::uint64_t, std::bitset<64>> away; // UIDs, 64 in a row
    };
    template <class Do> void Change(Deletion& deletion, Do change); // of what its place tells
    void SetAway(const TypeFacts& type, std::int64_t uid, bool isAway);
    bool EndsWithSession(const ClientObject& object);
    // What clients know by the path, be it deleted or not. For an owner, also what has been taken back counts.
    std::vector<ClientObject> Called(const TypeFacts& type, const std::string& path,
                                     const qor_ns::SDBAIF::iDatabase& design, bool isOwner);

    std::unordered_map<const TypeFacts*, OfOneType> m_types;
    std::set<Place> m_places; // of all. Those that aren't void stand first
};

} // namespace sdb
