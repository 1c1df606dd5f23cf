/*
 * Makes and reads the keys by which the host's own objects stay recognisable. Learn and Enter
 * collect the keys that documents tell, and they have to run before Give, which would otherwise
 * hand out one of those again. GiveAll supplies the objects that no client knows and decides
 * whether ToldIn passes keys on to a whole design.
 */
#include "core/storage/own_keys.h"

#include "core/notes.h"
#include "platform/database/uid.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

static const std::string OwnMark = "own\n";
static const std::string FurtherMark = "~\n";

SYS_String KeyOf(const iDBObject& object)
{
    const SYS_String key = Note::Read<SYS_String>(&object, Note::Key);
    if (IsOwnKey(key))
        return key;
    // What has a UID to go by needs no key. For the rest, the item last read stands in until a key
    // is noted.
    return IsUIDLocked(object) || SavedUID(object) ? SYS_String() : key.empty() ? LastItemRead(object) : key;
}

SYS_String KeyIn(iStorageItem& item)
{
    const SYS_String name = item.GetName();
    if (IsOwnKey(name))
        return name;
    if (UIDIn(item))
        return {};
    return item.GetIntAttribute("sent") ? name : SYS_String(OwnMark + name.c_str()); // as former documents have it
}

bool IsOwnKey(const SYS_String& key)
{
    return key.starts_with(OwnMark);
}

std::string PathInOwnKey(std::string_view key)
{
    return std::string(key.starts_with(OwnMark) ? key.substr(OwnMark.size()) : "");
}

SYS_String NameInOwnKey(const SYS_String& key)
{
    const std::string path = PathInOwnKey(key);
    // From "own\nA~\n_1" this gets "A". Where neither mark is found, the whole path is the name.
    return path.substr(0, std::min(path.find(FurtherMark), path.find('\n'))); // some documents lack the "~"
}

bool IsOwn(const iDBObject& object)
{
    return !IsKnownToClients(object) || IsOwnKey(KeyOf(object));
}

bool IsDecidedWhole(const iDBObject& object)
{
    return object.IsMadeByHost() && IsOwnKey(KeyOf(object));
}

void OwnKeys::Enter(iDBObject& object, const SYS_String& key)
{
    Learn(StorageTable::Of(object).type, key);
    Note::Write(&object, Note::Key, key);
}

// Sections are sorted by name. So that namesakes keep their order, this comes behind the type of any owner, behind
// "_(1)" and the like in former documents, and behind each lower number.
static std::string MarkOfFurther(int number)
{
    // As many underscores as digits keep the order by bytes: "_9" comes before "__10", since "9"
    // sorts before "_".
    const std::string digits = std::to_string(number);
    return FurtherMark + std::string(digits.size(), '_') + digits;
}

SYS_String OwnKeys::Give(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    const bool isFinding = table.type.hasLastingUIDs && SavedUID(object); // which a tool finds again, or not
    const SYS_String known = KeyOf(object);
    if (IsOwnKey(known) || IsKnownToClients(object) || isFinding || table.NameOf(object).empty())
        return known;
    const std::string path = PathOf(table, object);
    // The number goes between the name and the owner, so the path is cut here.
    const std::size_t nameEnd = ItemPath(table, path).name.size();
    auto& taken = m_taken[&table.type];
    std::string key = OwnMark + path;
    // The first bearer gets the plain key. If "own\nA" is taken, the next one tries "own\nA~\n_1",
    // then "_2". The count is kept with the plain key, so a later bearer doesn't start over.
    if (const auto [former, isFree] = taken.try_emplace(key, 1); !isFree) {
        int& next = former->second; // stays where it is
        do
            key = OwnMark + path.substr(0, nameEnd) + MarkOfFurther(next++) + path.substr(nameEnd);
        while (!taken.try_emplace(key, 1).second);
    }
    Note::Write(&object, Note::Key, SYS_String(key));
    return key;
}

static bool IsMadeByHostAlone(const iDatabase& design, Deletions& deletions)
{
    // A deletion, a locked UID or an item once read shows that something else had a part in the
    // design.
    for (const TypeFacts* type : AllTypes) {
        if (!deletions.Of(*type).empty())
            return false;
        for (const iDBObject* object = design.GetChild(type->id, 0); object; object = object->GetNextPeer(type->id))
            if (IsUIDLocked(*object) || !LastItemRead(*object).empty())
                return false;
    }
    return true;
}

void OwnKeys::GiveAll(const iDatabase& design, Deletions& deletions)
{
    m_areTold = !IsMadeByHostAlone(design, deletions);
    if (!m_areTold)
        return;
    for (const TypeFacts* type : AllTypes)
        if (StorageTable::Of(*type).comesBack)
            ForChildren(design, type->id, [&](iDBObject& object) {
                if (!IsKnownToClients(object))
                    Give(object);
            });
}

SYS_String OwnKeys::ToldIn(const iStorageItem& item, const iDBObject& object) const
{
    // A key that equals the item's name needs no telling, as the name says it already.
    const SYS_String key = m_areTold || Note::Read<bool>(&object, Note::IsBeside) ? KeyOf(object) : SYS_String();
    return key == item.GetName() ? SYS_String() : key;
}

} // namespace sdb
