#include "platform/utility/unit.h"

namespace qor_ns::SUM {

namespace {

// Multiplies and divides by whole numbers only, which keeps 5 pF exactly the 5e-12 that a program writes.
class UnitConvertor : public SCC_Convertor {
public:
    UnitConvertor(double numerator, double denominator) : m_numerator(numerator), m_denominator(denominator) {}

    SCC_Variant Convert(SCC_Variant value, int direction, void* /*object*/) override
    {
        double number = 0;
        if (!value.Get(number))
            return {};
        return direction == ToDisplay ? number * m_denominator / m_numerator : number * m_numerator / m_denominator;
    }

private:
    double m_numerator;
    double m_denominator;
};

} // namespace

SCC_SharedPointer<SCC_Convertor> Unit::GetConvertor(int unit) const
{
    return unit == 0 ? new UnitConvertor(m_numerator, m_denominator) : nullptr;
}

} // namespace qor_ns::SUM
