#include "schema/common/property_node.h"

#include "platform/core/lasting.h"
#include "platform/utility/choice.h"
#include "platform/utility/prop_filter.h"
#include "schema/common/handle.h"
#include "schema/common/value_names.h"

#include <deque>
#include <map>
#include <memory>

using namespace qor_ns;

namespace sdb {

namespace {

// Shows one value of any object of its type, which it reads through a concrete handle.
class ShownProperty : public SCC_StdProperty {
public:
    ShownProperty(const TypeFacts& type, SCC_ValueKind kind) : m_handle(type.makeHandle()), m_kind(kind) {}

    int GetRawValue(void* object, SCC_Variant& value, void* /*context*/) override
    {
        if (!m_handle->Reach(object))
            return 0;
        value = Read();
        return 1;
    }
    SCC_StdPropFilter* GetFilter() override { return new SCC_StdPropFilter(this, m_kind); }
    SCC_StdProperty* GetRelations() override { return SCC_NewRelationsChoice(m_kind); }
    SCC_RelationsIter GetRelationsIter() override { return SCC_RelationsIter(m_kind); }

protected:
    virtual SCC_Variant Read() const = 0;

    const std::unique_ptr<Handle> m_handle;

private:
    SCC_ValueKind m_kind;
};

class TypeProperty : public ShownProperty {
public:
    explicit TypeProperty(const TypeFacts& type) : ShownProperty(type, SCC_ValueKind::Number) {}

    // The number of a type has no other form.
    using ShownProperty::GetValue;
    int GetValue(void* object, SCC_Variant& value, void* context) override
    {
        return GetRawValue(object, value, context);
    }

private:
    SCC_Variant Read() const override { return m_handle->GetType(); }
};

// A property with a schema id of its own, which carries its flags and names it in events.
class FlaggedProperty : public ShownProperty {
public:
    FlaggedProperty(const TypeFacts& type, SCC_ValueKind kind, const DBUID& id) : ShownProperty(type, kind), m_id(id) {}

    void GetEventMask(SCL::iEventMask& mask) const override { mask.AddId(m_id.id); }

    using ShownProperty::IsLocked;
    int IsLocked(void* object) const override
    {
        if (!m_handle->Reach(object) || !m_handle->IsLocked(&m_id))
            return 0;
        return m_handle->IsInherited(&m_id) ? 1 : 2;
    }
    // Only the design that an object is inherited from can lock it in that way.
    using ShownProperty::SetLocked;
    void SetLocked(void* object, int state) override
    {
        if (state != 1 && m_handle->Reach(object))
            m_handle->SetLocked(state, &m_id);
    }

private:
    const DBUID& m_id;
};

class CountProperty : public FlaggedProperty {
public:
    CountProperty(const TypeFacts& type, const ChildFacts& relation)
        : FlaggedProperty(type, SCC_ValueKind::Number, *relation.count), m_relation(relation)
    {
    }

private:
    SCC_Variant Read() const override { return m_handle->GetHandle()->GetCount(m_relation.id); }

    const ChildFacts& m_relation;
};

SCC_ValueKind KindOf(const PropertyFacts& property)
{
    switch (property.kind) {
    case Kind::Bool:
    case Kind::Flag:
        return SCC_ValueKind::Flag;
    case Kind::Enum:
        return SCC_ValueKind::Choice;
    case Kind::Text:
        return SCC_ValueKind::Text;
    default:
        return SCC_ValueKind::Number;
    }
}

class ValueProperty : public FlaggedProperty {
public:
    ValueProperty(const TypeFacts& type, const PropertyFacts& property, bool writable)
        : FlaggedProperty(type, KindOf(property), *property.id), m_property(property), m_writable(writable)
    {
        AllowGroupSet(!property.qualifier);
    }
    int HasSetMethod() const override { return m_writable; }

private:
    SCC_Variant Read() const override { return Pack(m_handle->GetValue(m_property)); }

    int SetRawValue(void* object, const SCC_Variant& given, int validateOnly, void* /*context*/) override
    {
        m_handle->Reach(object);
        Value value = m_handle->GetValue(m_property); // of the kind that the property takes
        if (!std::visit([&](auto& own) { return Take(given, own); }, value))
            return 0;
        if (validateOnly)
            return m_handle->Accepts(m_property, value);
        return Pack(value) == WhatIsShown(object) || m_handle->SetValue(m_property, value);
    }

    // As it comes back from the display: a number in a unit may have changed in its last digit.
    SCC_Variant WhatIsShown(void* object) const
    {
        const SCC_Variant stored = Read();
        const SCC_SharedPointer<SCC_Convertor> unit = GetConvertor();
        return unit ? unit->Convert(unit->Convert(stored, SCC_Convertor::ToDisplay, object), SCC_Convertor::ToStored,
                                    object)
                    : stored;
    }

    int GetRawDefault(SCC_Variant& value) const override
    {
        m_handle->Invalidate();
        value = Read();
        return 1;
    }

    static SCC_Variant Pack(const Value& value)
    {
        return std::visit(
            [](const auto& held) -> SCC_Variant {
                if constexpr (std::convertible_to<decltype(held), SCC_Variant>)
                    return held;
                return {};
            },
            value);
    }
    template <class V> static bool Take(const SCC_Variant& given, V& value)
    {
        if constexpr (std::same_as<V, std::int16_t>) {
            std::int32_t number = 0; // of which a short property keeps the low 16 bits
            const bool found = given.Get(number);
            value = std::int16_t(number);
            return found;
        } else if constexpr (VariantValue<V>) {
            return given.Get(value);
        }
        return false;
    }

    const PropertyFacts& m_property;
    bool m_writable;
};

// The node of a property or of a counted relation; without either, that of the type's number.
class Node : public SCC_PropNodeStatic {
public:
    Node(const SYS_String& name, SCC_PropNode& root, const TypeFacts& type, const PropertyFacts* property = nullptr,
         const ChildFacts* relation = nullptr)
        : SCC_PropNodeStatic(name, &root), m_type(type), m_property(property), m_relation(relation)
    {
    }

    int GetTypeId() const override { return m_type.id->id; }

    SCC_StdProperty* GetProperty(int index, SCC_StdProperty*, int writable, SCL::iContainer*) override
    {
        const bool isChoice = m_property && m_property->kind == Kind::Enum;
        if (index == 0 && isChoice)
            return NewChoice(writable);
        if (index != (isChoice ? 4 : 0))
            return nullptr;
        if (m_property)
            return NewValue(writable);
        if (m_relation)
            return new CountProperty(m_type, *m_relation);
        return new TypeProperty(m_type);
    }

private:
    SCC_StdProperty* NewChoice(bool writable) const
    {
        auto* const choice = new SCC_ChoiseProperty<const char*>(m_property->names, NameCount(m_property->names));
        return choice->SetDataSource(NewValue(writable));
    }
    SCC_StdProperty* NewValue(bool writable) const
    {
        auto* const value = new ValueProperty(m_type, *m_property, writable && m_property->hasSetter);
        if (m_property->unit)
            value->SetConvertor(m_property->unit->GetConvertor(0));
        return value;
    }

    const TypeFacts& m_type;
    const PropertyFacts* m_property;
    const ChildFacts* m_relation;
};

struct Tree {
    explicit Tree(const TypeFacts& type)
    {
        if (type.isNamed)
            nodes.emplace_back("Type", root, type);
        for (const PropertyFacts& property : type.properties)
            if (property.hasNode)
                nodes.emplace_back(property.name, root, type, &property);
        for (const ChildFacts& relation : type.children)
            if (relation.count)
                nodes.emplace_back(SYS_String(relation.name) + "Count", root, type, nullptr, &relation);
    }

    SCC_PropNodeStatic root{""};
    std::deque<Node> nodes;
};

} // namespace

SCC_PropNode* PropertyNodes(const TypeFacts& type)
{
    // Made all at once, so that any thread may ask for any type.
    static auto& trees = Lasting([] {
        std::map<const TypeFacts*, Tree> made;
        for (const TypeFacts* each : AllTypes)
            made.try_emplace(each, *each);
        return made;
    });
    return &trees.at(&type).root;
}

} // namespace sdb
