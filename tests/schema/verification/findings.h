/*
 * Gives the tests of violations and results a common vocabulary. Violations and Results map the
 * same names to the types, codes and getters of each kind, so a typed test is written once. The
 * small functions build calls that a test hands to Design::Receive, which makes them in the order
 * given. AttributesOf turns the outcome into one string to compare, and OnNextMade lets a test
 * step in while a message is still being handled.
 */
#pragma once

#include "schema/general/GoAttribute.h"
#include "schema/general/GoObjectReference.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardDrawing.h"
#include "schema/verification/GoHazardType.h"
#include "schema/verification/GoResultData.h"
#include "schema/verification/GoResultDrawing.h"
#include "schema/verification/GoResultType.h"
#include "tests/schema/client.h"

// Violations and results follow the same rules, which are tested for both.
namespace findings {

using namespace client;

struct Violations {
    using Finding = DVQ_GoHazardData;
    using Category = DVQ_GoHazardType;
    using Drawing = DVQ_GoHazardDrawing;
    static constexpr std::int16_t TextCode = 115;
    static constexpr std::int16_t DefinitionsCode = 114;
    // A pointer to a member function, so tests call it as (finding.*Kind::GetText)().
    static constexpr auto GetText = &Finding::GetHazardFormatString;
    static constexpr auto GetDefinitions = &Category::GetHazardDefaultFormatString;
    static constexpr auto GetNextDrawing = &Finding::GetNextGoHazardDrawing;
};

struct Results {
    using Finding = DVQ_GoResultData;
    using Category = DVQ_GoResultType;
    using Drawing = DVQ_GoResultDrawing;
    static constexpr std::int16_t TextCode = 138;
    static constexpr std::int16_t DefinitionsCode = 137;
    static constexpr auto GetText = &Finding::GetResultFormatString;
    static constexpr auto GetDefinitions = &Category::GetResultDefaultFormatString;
    static constexpr auto GetNextDrawing = &Finding::GetNextGoResultDrawing;
};

using BothKinds = testing::Types<Violations, Results>;

inline Call Text(std::int16_t code, std::string text)
{
    // Captures copies, so a call can be kept in a variable and made several times.
    return [=](DVQ_InputInterface& to) { return to.OnSetAttributeString(code, text.c_str()); };
}
inline Call Items(std::int16_t code, const std::string& items)
{
    return Text(code, "<Format>" + items + "</Format>");
}
inline Call StrongChild(DVQ_UID child)
{
    return Calling(&DVQ_InputInterface::OnAddStrongChildRelation, child);
}
inline Call Target(DVQ_UID object)
{
    return Calling(&DVQ_InputInterface::OnSetAttributeUID, std::int16_t(6), object);
}
// A filled box 100 wide and 100 high: left = 500 spans 500 to 600.
inline Call Square(std::int32_t left, std::int32_t layer = 1)
{
    return Shape(DVQ_Geometry().SetLayer(layer).SetFilled().Add(DVQ_Polyline::Box({left, 0}, {left + 100, 100})));
}

inline void Append(std::string& list, const std::string& entry)
{
    list += (list.empty() ? "" : " ") + entry;
}

// "Gap=3 Net=CLK>PhysicalNet:CLK": each with the object that it refers to.
template <class Owner> std::string AttributesOf(const Owner& owner)
{
    std::string list;
    for (DVQ_GoAttribute attribute; owner.GetNextGoAttribute(&attribute);) {
        Append(list, attribute.GetName() + "=" + attribute.GetValue());
        if (sdb::cHandle object; attribute.GetReferenceHandle(object))
            list += std::string(">") + object.GetTypeId()->key + ":" + object.GetName();
    }
    return list;
}

// Does the work once, when the next object of the type is made.
class OnNextMade : qor_ns::SCL::tListener<qor_ns::SCL::iListener> {
public:
    OnNextMade(const Design& design, const sdb::TypeFacts& type, std::function<void()> work) : m_work(std::move(work))
    {
        // Listens to changes of this one type in this one design, so it must be set up after the
        // design and before the message.
        design.GetObject()->ChangesOf(type.id)->AddListener(this);
    }

private:
    void OnEvent(int event, void*, void*) override
    {
        // Takes the work out before running it. If the work itself makes an object of the type,
        // the nested event finds m_work empty and does nothing.
        if (event == qor_ns::SCL::iContainer::ElementAdded && m_work)
            std::exchange(m_work, nullptr)();
    }

    std::function<void()> m_work;
};

} // namespace findings
