/*
 * Numbers the shared note keys once, through the database that comes first, and declares them as
 * transient in every database that is passed in.
 */
#include "core/exchange/notes.h"

#include <mutex>

namespace sdb::Note {

DBUID MadeByLoad{"?Note\nMadeByLoad"};
DBUID LayerIsNamed{"?Note\nLayerIsNamed"};
DBUID SentName{"?Note\nSentName"};

void Declare(qor_ns::SDBAIF::iDatabase& database)
{
    DBUID* const notes[] = {&MadeByLoad, &LayerIsNamed, &SentName};
    static std::once_flag numbered;
    std::call_once(numbered, [&] {
        for (DBUID* note : notes)
            database.AssignID(note);
    });
    for (const DBUID* note : notes)
        database.DeclareTransient(note);
}

} // namespace sdb::Note
