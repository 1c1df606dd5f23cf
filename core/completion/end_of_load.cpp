#include "core/exchange_database.h"

int DVQ_Database::OnEndLoad()
{
    DeleteQueuedPads();
    return 0;
}
