/*
 * Puts a parent's name and a dot in front of an object's name when it is set, and takes them off
 * when the name is asked for without them.
 */
#include "schema/common/handle.h"

using namespace qor_ns;

namespace sdb {

namespace {

// A parent without a name has nothing that a name could begin with.
bool BeginsWithName(const SYS_String& name, const SYS_String& parent)
{
    // The dot belongs to the test: under a parent "U1", the name "U10" doesn't begin with the
    // parent's name.
    return !parent.empty() && name.starts_with(parent + ".");
}

} // namespace

// Nothing when another object of the type bears the name.
std::optional<SYS_String> Handle::QualifiedName(const DBUID& relation, const SYS_String& name) const
{
    const iDBObject* const object = GetHandle();
    if (!object)
        return name;
    SYS_String full = name;
    if (const iDBObject* parent = object->GetParent(&relation))
        if (const SYS_String beginning = StoredName(*parent); !BeginsWithName(name, beginning))
            full = beginning + "." + name;

    const iDBObject* const bearer = object->GetDatabase()->GetByName(GetFacts().id, full.c_str());
    // The object itself may bear the full name already.
    if (bearer && bearer != object)
        return std::nullopt;
    return full;
}

int Handle::SetQualifiedName(const DBUID& property, const DBUID& relation, const SYS_String& name)
{
    const std::optional<SYS_String> full = QualifiedName(relation, name);
    // A name that is taken gives 0, and nothing is written.
    return full && Write(property, *full);
}

SYS_String Handle::UnqualifiedName(const DBUID& relation) const
{
    const SYS_String name = GetName();
    const iDBObject* const parent = IsValid() ? GetHandle()->GetParent(&relation) : nullptr;
    const SYS_String beginning = parent ? StoredName(*parent) : SYS_String();
    // The 1 is for the dot: "U1.3" under "U1" gives "3".
    return BeginsWithName(name, beginning) ? SYS_String(name.substr(beginning.size() + 1)) : name;
}

} // namespace sdb
