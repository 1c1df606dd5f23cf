#include "tests/core/whole/sample_design.h"

#include "schema/board/BeoComponent.h"
#include "schema/board/BeoMultiboardOutline.h"
#include "schema/board/BeoPin.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "schema/verification/GoHazardData.h"

using namespace client;
using namespace sdb;

namespace {

// Findings keep their UIDs from one session to the next.
DVQ_UID UidOf(const TypeFacts& type, int number, std::int64_t firstUID)
{
    return {&type == &SDB_GoHazardData::Facts ? number : firstUID + number - 1, type.code};
}

// Without boards that are made of several, since these aren't received.
Types StoredTypes(bool (*isAmongThem)(const TypeFacts&))
{
    Types types(AllTypes.begin(), AllTypes.end());
    std::erase_if(types, [&](const TypeFacts* type) {
        return !StorageTable::Of(*type).comesBack || !isAmongThem(*type) || type == &SDB_BeoMultiboardOutline::Facts;
    });
    return types;
}

} // namespace

const Types& SentTypes()
{
    static const Types types = StoredTypes([](const TypeFacts& type) { return type.code >= 0; });
    return types;
}

const Types& MadeTypes()
{
    static const Types types = StoredTypes([](const TypeFacts& type) { return type.code < 0; });
    return types;
}

bool IsNamedByClients(const TypeFacts& type)
{
    return type.Property("Name")->code >= 0;
}

std::vector<const ChildFacts*> Relations(const TypeFacts& parent, const TypeFacts& child)
{
    std::vector<const ChildFacts*> relations;
    for (const ChildFacts& relation : parent.children)
        if (relation.form != ChildFacts::Form::SecondEnd && std::ranges::count(relation.types, &child))
            relations.push_back(&relation);
    return relations;
}

Value InitialValue(const TypeFacts& type, const PropertyFacts& property)
{
    return AnyHandle(type, nullptr).GetValue(property);
}

Value OtherValue(const PropertyFacts& property, const Value& value, int number)
{
    const auto other = [&](const auto& known) -> Value {
        using V = std::decay_t<decltype(known)>;
        if constexpr (std::same_as<V, bool>)
            return !known;
        else if constexpr (std::same_as<V, SYS_String>)
            return SYS_String("text " + std::to_string(number));
        else if constexpr (std::same_as<V, DVQ_Point> || std::same_as<V, SYS_Point>)
            return V{10 * number, -10 * number};
        else if constexpr (std::same_as<V, DVQ_UID>)
            return V(number, 2032);
        else if (property.kind == Kind::Enum || property.kind == Kind::Flag)
            return V(known == V(1) ? 0 : 1);
        else
            return V(10 * number);
    };
    return std::visit(other, value);
}

Call Sending(std::int16_t code, const Value& value)
{
    return [=](DVQ_InputInterface& to) {
        const auto send = [&](const auto& known) {
            using V = std::decay_t<decltype(known)>;
            if constexpr (std::same_as<V, bool>)
                return to.OnSetAttributeBool(code, known);
            else if constexpr (std::same_as<V, std::int16_t>)
                return to.OnSetAttributeShort(code, known);
            else if constexpr (std::same_as<V, std::int32_t>)
                return to.OnSetAttributeLong(code, known);
            else if constexpr (std::same_as<V, double>)
                return to.OnSetAttributeDouble(code, known);
            else if constexpr (std::same_as<V, SYS_String>)
                return to.OnSetAttributeString(code, known.c_str());
            else if constexpr (std::same_as<V, DVQ_Measure>)
                return to.OnSetAttributeMeasure(code, known);
            else if constexpr (std::same_as<V, DVQ_DMeasure>)
                return to.OnSetAttributeDMeasure(code, known);
            else if constexpr (std::same_as<V, DVQ_Angle>)
                return to.OnSetAttributeAngle(code, known);
            else if constexpr (std::same_as<V, DVQ_Point>)
                return to.OnSetAttributePoint(code, known);
            else if constexpr (std::same_as<V, DVQ_UID>)
                return to.OnSetAttributeUID(code, known);
            else
                return -1; // no callback brings it
        };
        return std::visit(send, value);
    };
}

SampleDesign::SampleDesign(const Types& types, int count) : m_count(count)
{
    for (const TypeFacts* type : types)
        Add(*type);
    for (std::size_t i = 0; i < m_types.size(); ++i)
        AddNeeded(*m_types[i]);
    std::ranges::reverse(m_types); // where only one parent can hold an object, the last one does
}

void SampleDesign::Add(const TypeFacts& type)
{
    if (!std::ranges::count(m_types, &type))
        m_types.push_back(&type);
}

// That is an owner, within which the name counts. And a component has pins, or it goes when the load ends.
void SampleDesign::AddNeeded(const TypeFacts& type)
{
    const auto holds = [&](const TypeFacts* other) { return !Relations(*other, type).empty(); };
    const auto isThere = [&](const StorageTable::Entry& owner) {
        return owner.parent->type ? std::ranges::count(m_types, owner.parent->type) > 0
                                  : std::ranges::any_of(m_types, holds);
    };
    const auto& owners = StorageTable::Of(type).owners;
    if (!owners.empty() && std::ranges::none_of(owners, isThere)) {
        const TypeFacts* const owner = owners[0].parent->type;
        Add(owner ? *owner : **std::ranges::find_if(SentTypes(), holds));
    }
    if (&type == &SDB_BeoComponent::Facts)
        Add(SDB_BeoPin::Facts);
    if (&type == &SDB_BeoPin::Facts)
        Add(SDB_BeoComponent::Facts);
}

std::unique_ptr<Design> SampleDesign::Receive(std::int64_t firstUID, int missing) const
{
    auto design = std::make_unique<Design>();
    for (const TypeFacts* type : m_types)
        for (int number = 1; number <= m_count; ++number)
            if (number != missing)
                design->Receive(UpdateOf(*type, number, firstUID, missing));
    design->OnEndLoad();
    return design;
}

Update SampleDesign::UpdateOf(const TypeFacts& type, int number, std::int64_t firstUID, int missing) const
{
    Update update{UidOf(type, number, firstUID)};
    const bool hasValues = number % 3 == 2;
    for (const PropertyFacts& property : type.properties) {
        const std::string_view name = property.name;
        if (property.code < 0 || name == "Placed") // what isn't placed goes, too
            continue;
        if (name == "Name")
            update.calls.push_back(Sending(property.code, SYS_String(type.name + std::to_string(number))));
        else if (name == "LayerNumber" || name == "LayerElectrical")
            update.calls.push_back(Long(property.code, number));
        else if (hasValues)
            update.calls.push_back(Sending(property.code, OtherValue(property, InitialValue(type, property), 5)));
    }
    if (type.hasShape && hasValues)
        update.calls.push_back(Shape(DVQ_Geometry().SetLayer(1).Add(DVQ_Polyline::Box({0, 0}, {4000, 3000}))));
    for (const TypeFacts* parent : m_types)
        if (const int holder = number - (parent == &type);
            holder > 0 && holder != missing && !Relations(*parent, type).empty())
            update.calls.push_back(Parent(UidOf(*parent, holder, firstUID)));
    return update;
}
