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

void ExchangeIntake::Resume()
{
    m_turn = std::move(m_interrupted.back());
    m_interrupted.pop_back();
}

} // namespace sdb
