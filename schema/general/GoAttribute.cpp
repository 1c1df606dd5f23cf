#include "schema/general/GoAttribute.h"

#include "platform/database/author.h"
#include "schema/general/AttributeName.h"

using qor_ns::SYS_String;
using namespace qor_ns::SDBAIF;

// The dictionary has one entry for each name, also for the empty one, by which the database finds nothing.
static iDBObject* FindEntry(const iDatabase& database, const DBUID* type, const SYS_String& name)
{
    if (!name.empty())
        return database.GetByName(type, name.c_str());
    iDBObject* entry = database.GetChild(type, 0);
    for (SYS_String own; entry; entry = entry->GetNextPeer(type)) {
        entry->GetName(own);
        if (own.empty())
            break;
    }
    return entry;
}

SYS_String DVQ_GoAttribute::GetName() const
{
    DVQ_AttributeName entry;
    return GetAttributeName(&entry) ? entry.GetName() : SYS_String();
}

void DVQ_GoAttribute::JoinAttributeName(const SYS_String& name)
{
    if (!IsValid())
        return;
    iDatabase& database = *GetHandle()->GetDatabase();
    DVQ_AttributeName entry;
    entry.SetHandle(FindEntry(database, entry.GetTypeId(), name));
    if (!entry.IsValid()) {
        // Where a document lacks the entry, nobody has decided on it.
        const Author present = Authorship::Present();
        const Authorship author(present == Author::Document ? Author::Library : present);
        entry.SetHandle(database.Create(entry.GetTypeId()));
        entry.SetName(name);
    }
    entry.IncludeGoAttribute(*this);
}

bool DVQ_GoAttribute::SetName(const SYS_String& name)
{
    AsOne([&] {
        // Clients know it by what the dictionary has called it so far.
        if (!Authorship::CountsAsSent() && sdb::StoredName(*GetHandle()).empty())
            if (const SYS_String former = GetName(); !former.empty()) {
                const Authorship client(Author::Client);
                SDB_GoAttribute::SetName(former);
            }
        JoinAttributeName(name);
        SDB_GoAttribute::SetName(name);
    });
    return true;
}

void DVQ_GoAttribute::MarkNameAsApplied()
{
    DVQ_AttributeName entry;
    if (!GetAttributeName(&entry))
        return;
    entry.SetAppliedTo(GetParentType(), 1);
    entry.SetDictionary(1);
}
