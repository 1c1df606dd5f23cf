#include "core/exchange/intake.h"

#include <utility>

namespace sdb {

void ExchangeIntake::ChooseLoader(std::int16_t typeCode)
{
    LoaderTurn next{MakeLoader(typeCode), typeCode};
    if (m_turn.calls)
        m_interrupted.push_back(std::move(m_turn));
    m_turn = std::move(next);
}

// What has been said of the object is said again. That interrupts its own update, as listeners do.
void ExchangeIntake::RelateAwaited(DVQ_UID object)
{
    for (const AwaitedRelations::Relation& each : Awaited().Take(object)) {
        OnModifyObject(each.sender);
        (this->*each.callback)(object);
    }
}

void ExchangeIntake::Resume()
{
    m_turn = std::move(m_interrupted.back());
    m_interrupted.pop_back();
}

} // namespace sdb
