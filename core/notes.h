#pragma once

#include "platform/database/handle.h"

// The library makes notes on objects for later. These are properties of no type: they are never saved, and to write one
// modifies nothing.
namespace sdb::Note {

using qor_ns::SDBAIF::DBUID;

// Flags. The end of a load has made the board outline, net or outline group, and may take it back the next time.
extern DBUID MadeByLoad;
// A client has named the BeoLayer of the shape, and has sent no geometry since.
extern DBUID LayerIsNamed;
// The pad lies on a layer that has no pads. It goes when the load ends.
extern DBUID IsToBeDeleted;
// A user has taken the last pin from the component.
extern DBUID IsEmptiedByUser;
// Only a relation has named the layer so far. It takes the values that are sent next for its UID.
extern DBUID IsNamedAhead;

// What the end of a load has made an area from, as a number other than 0.
extern DBUID MadeFrom;
// The name that was sent for a layer while another one bore it.
extern DBUID SentName;
// How long the "_(n)" is that a pin's name has got because another pin bore it.
extern DBUID SuffixLength;
// What a pin of that name is called within its component, behind the name. At index 1, of the name that clients know.
extern DBUID NamesWithin;
// The name that the host has last built for a pin from its short name.
extern DBUID BuiltName;

// The name of the item that an object was last read from, and of the one that it was last saved to if that is another.
extern DBUID ItemRead, ItemSaved;
// What tells an object that no client has sent from all others of its type, in each file and for good.
extern DBUID Key;
// The name that the object is to have once no other one bears it, behind the one that it has until then.
extern DBUID AwaitedName;
// A client has had another one of its path, so the two don't become one when that comes again.
extern DBUID IsBeside;

void Declare(qor_ns::SDBAIF::iDatabase& database);

// Nothing happens with an empty handle, which has no notes.
template <class V> V Read(const qor_ns::SDBAIF::iDBObject* object, const DBUID& note)
{
    V value{};
    if (object)
        object->GetProp(&note, value);
    return value;
}
template <class V> V Read(const SYSDB::External::cHandle& object, const DBUID& note)
{
    return Read<V>(object.GetHandle(), note);
}
template <class V> void Write(qor_ns::SDBAIF::iDBObject* object, const DBUID& note, const V& value)
{
    if (object && value != Read<V>(object, note))
        object->SetProp(&note, value);
}
template <class V> void Write(const SYSDB::External::cHandle& object, const DBUID& note, const V& value)
{
    Write(object.GetHandle(), note, value);
}

} // namespace sdb::Note
