/*
 * Records in a section which UIDs clients have given the objects of a type, and checks a section
 * against the present design. ForObjects supplies the objects and the decided deletions. Write
 * turns them into ranges of UIDs or into one sum over names, UIDs and owners. The sum is computed
 * once per type and then kept, so it doesn't follow later changes.
 */
#include "core/storage/numberings.h"

#include "core/database.h"

#include <set>
#include <sstream>

using namespace qor_ns::SDBAIF;

namespace sdb {

// Of long UIDs, the last digits will do to tell those of new objects.
static std::int64_t Shortened(std::int64_t uid)
{
    // Keeps 24 bits: 16777217 becomes 1. The result is never negative, so the dash in a range
    // can't be taken for a sign. Write and Had must shorten alike.
    return uid & 0xFFFFFF;
}

// Those that the host has deleted, too.
void Numberings::ForObjects(const TypeFacts& type, const Visit& visit) const
{
    const StorageTable& table = StorageTable::Of(type);
    const iDatabase& design = *m_design.GetObject();
    for (iDBObject* object = design.GetChild(type.id, 0); object; object = object->GetNextPeer(type.id))
        if (const auto uid = ClientUIDOf(*object); uid && IsKnownToClients(*object))
            visit(ClientNameOf(table, *object), *uid, ClientOwner(table, *object));
    // A deletion whose UID is in the design again is left out here.
    for (const auto& [item, deletion] : m_deletions.Of(type))
        if (deletion.uid && deletion.isDecided && !design.GetByUID(type.id, *deletion.uid))
            visit(deletion.name, *deletion.uid, ClientOwner(deletion.ownerType, deletion.ownerUID, design));
}

void Numberings::Write(const TypeFacts& type, iStorageItem& section)
{
    if (!m_design.HasLastingUIDs(type.id))
        return section.SetStringAttribute("numbering", Of(type));
    std::set<std::int64_t> uids;
    ForObjects(type, [&](const std::string&, std::int64_t uid, const ClientOwner&) { uids.insert(Shortened(uid)); });
    std::string ranges;
    // The set is sorted and free of duplicates, so neighbours merge: 3, 4, 5 and 9 give "3-5 9-9
    // ".
    for (auto first = uids.begin(), last = first; first != uids.end(); first = last) {
        std::int64_t end = *first;
        while (++last != uids.end() && *last == end + 1)
            ++end;
        ranges += std::to_string(*first) + '-' + std::to_string(end) + ' ';
    }
    section.SetStringAttribute("uids", ranges);
}

bool Numberings::AreKept(const TypeFacts& type, const iStorageItem& section)
{
    return m_design.HasLastingUIDs(type.id) ||
           section.GetStringAttribute("numbering") == Of(type).c_str();
}

bool Numberings::Had(const iStorageItem& section, const iDBObject& object) const
{
    const std::int64_t uid = Shortened(ClientUIDOf(object).value_or(-1));
    std::istringstream ranges(section.GetStringAttribute("uids").c_str());
    char dash;
    for (std::int64_t first, last; ranges >> first >> dash >> last;)
        if (first <= uid && uid <= last)
            return true;
    return false;
}

const std::string& Numberings::Of(const TypeFacts& type)
{
    // Empty means not computed yet, as a finished sum has 20 digits even without objects.
    std::string& known = m_known[&type];
    if (!known.empty())
        return known;
    // Adding makes the order of the visits irrelevant. Overflow just wraps around.
    std::uint64_t sum = 0;
    ForObjects(type, [&](const std::string& name, std::int64_t uid, const ClientOwner& owner) {
        std::string text = name + '\n' + std::to_string(uid) + '\n' + std::to_string(owner.uid);
        if (owner.object)
            text += ClientNameOf(StorageTable::Of(*owner.object), *owner.object);
        else if (owner.type)
            for (const auto& [item, deletion] : m_deletions.Of(*owner.type))
                if (deletion.uid == owner.uid)
                    text += deletion.name;
        std::uint64_t hash = 14695981039346656037u; // FNV-1a, the same on all machines
        // Without the cast, letters beyond ASCII would hash differently where char is signed.
        for (const char letter : text)
            hash = (hash ^ std::uint8_t(letter)) * 1099511628211u;
        sum += hash;
    });
    // The largest 64-bit number has 20 digits, so the count of zeros can't drop below none.
    const std::string digits = std::to_string(sum);
    return known = std::string(20 - digits.size(), '0') + digits;
}

} // namespace sdb
