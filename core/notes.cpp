/*
 * Holds the keys under which notes are kept on database objects, and makes them known to a
 * database. Declare has to run before a key is used with that database.
 */
#include "core/notes.h"

#include <mutex>

namespace sdb::Note {

DBUID MadeByLoad{"?Note\nMadeByLoad"};
DBUID LayerIsNamed{"?Note\nLayerIsNamed"};
DBUID IsToBeDeleted{"?Note\nIsToBeDeleted"};
DBUID IsEmptiedByUser{"?Note\nIsEmptiedByUser"};
DBUID IsNamedAhead{"?Note\nIsNamedAhead"};
DBUID MadeFrom{"?Note\nMadeFrom"};
DBUID SentName{"?Note\nSentName"};
DBUID SuffixLength{"?Note\nSuffixLength"};
DBUID NamesWithin{"?Note\nNamesWithin"};
DBUID BuiltName{"?Note\nBuiltName"};
DBUID ItemRead{"?Note\nItemRead"};
DBUID ItemSaved{"?Note\nItemSaved"};
DBUID Key{"?Note\nKey"};
DBUID AwaitedName{"?Note\nAwaitedName"};
DBUID IsBeside{"?Note\nIsBeside"};

void Declare(qor_ns::SDBAIF::iDatabase& database)
{
    // A new key has to be listed here too, or it gets neither a number nor a declaration.
    DBUID* const notes[] = {&MadeByLoad, &LayerIsNamed, &IsToBeDeleted, &IsEmptiedByUser, &IsNamedAhead,
                            &MadeFrom,   &SentName,     &SuffixLength,  &NamesWithin,     &BuiltName,
                            &ItemRead,   &ItemSaved,    &Key,           &AwaitedName,     &IsBeside};
    static std::once_flag numbered;
    // The keys are shared by all databases, so they are numbered once. Threads that call at the
    // same time wait until that is done.
    std::call_once(numbered, [&] {
        for (DBUID* note : notes)
            database.AssignID(note);
    });
    // Runs on each call, as the declaration belongs to the single database.
    for (const DBUID* note : notes)
        database.DeclareNote(note);
}

} // namespace sdb::Note
