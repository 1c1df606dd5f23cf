#pragma once

#include "platform/database/object.h"
#include "platform/database/store/layout.h"

#include <atomic>

namespace qor_ns::SDBAIF {

// The database's own ids, as far as code needs their numbers.
enum OwnID { LockedID = 1, InheritedID, ChangedID, ModifiedID, UIDID, GeometryID };

constexpr FieldKey UIDKey(UIDID, Role::Value);
constexpr FieldKey ShapeKey(GeometryID, Role::Value);

// The facts of one schema id, and of a relation also what has been declared. There the ids are records, and here they
// are numbers; 0 is none. The alignment makes the way from an id to its facts shorter.
struct alignas(64) SchemaFacts : RelationFacts {
    const DBUID* record;

    int storedAs;   // the id under which objects hold it; of joined relations, that of the first one
    int flaggedAs;  // of a link's end: the id that marks both ends
    int nextJoined; // leads from a relation through all that are joined with it

    int nameProperty; // of a type that has a property Name
    bool isType;
    bool hasChildren;   // of a type that is the parent in some relation
    bool tellsChildren; // in some telling or naming one

    bool isTransient; // of a property
    bool isNote;      // likewise

    // Where the last object that was asked has its field, by role. The next one mostly has the same layout, and need
    // not search it.
    mutable std::atomic<FieldSpot> lastSpot[4];
};

// Numbers the schema ids of the whole process. A key has one number for good, and numbers fit 16 bits, since flags are
// addressed by the low 16 bits.
class Schema {
public:
    // Gives the id the number of its key: -1 for an unknown key that is not to be numbered, and when all numbers are
    // taken. An id that has its number isn't written to, since databases in other threads may be reading it.
    static bool Number(DBUID& id, bool create);

    // Whether the layer above has numbered the id. The database's own ids address flags, but no values and no
    // relations.
    static bool Knows(int id) { return id > GeometryID && id < s_count.load(std::memory_order_relaxed); }
    static const SchemaFacts& Of(int id) { return s_facts[id]; }
    // Any other id is neither a type nor a property nor a relation.
    static const SchemaFacts& Of(const DBUID* id) { return s_facts[id && Knows(id->id) ? id->id : 0]; }
    // Several relations may be kept under the id. This is the one that parents of the type have.
    static const SchemaFacts& Of(int storedAs, int parentType);
    // The id under which an object keeps the flags of a property or relation.
    static int FlaggedAs(int id)
    {
        if (!Knows(id))
            return id;
        return s_facts[id].flaggedAs ? s_facts[id].flaggedAs : s_facts[id].storedAs;
    }

    // Databases in other threads may declare the same again while objects use it.
    static void DeclareRelation(int relation, RelationFacts facts);
    static void DeclareTransient(int property);
    static void DeclareNote(int property);

private:
    static constexpr int Limit = 0xFFFF;

    static int NumberOf(const char* key, bool create);

    // Each operation asks for them: hidden data is read without a detour.
    [[gnu::visibility("hidden")]] static SchemaFacts s_facts[Limit]; // by id
    [[gnu::visibility("hidden")]] static std::atomic<int> s_count;
};

} // namespace qor_ns::SDBAIF
