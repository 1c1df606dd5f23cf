/*
 * Checks how SCC_TypedProperty passes typed handles through an untyped variant. NetProperty hands
 * out the object it is asked about and remembers what it is given, so a test can see whether a
 * write arrived. The typed methods are reached only for a handle type that SCC_IsConcreteHandle
 * marks, which is why the same property is tried with a marked and an unmarked one. The last test
 * holds one object through two of its base classes.
 */
#include "platform/core/collection.h"
#include "platform/utility/prop_filter.h"
#include "platform/utility/typed_property.h"

#include <gtest/gtest.h>

using namespace qor_ns;

namespace {

struct Net {};

class GeneratedHandle : public SCL::tHandle<Net> {
public:
    // The search functions for filters and relations turn to these three, which here offer
    // nothing.
    static SCC_StdPropFilter* GetPropFilter(SCC_StdProperty*) { return nullptr; }
    static SCC_StdProperty* GetRelations() { return nullptr; }
    static SCC_RelationsIter GetRelationsIter() { return SCC_RelationsIter(); }
};

// A type of its own, so that the mark below applies to it and not to its base.
class ConcreteHandle : public GeneratedHandle {};

} // namespace

// Has to stand outside the unnamed namespace, since a template can be specialized only in a
// namespace that encloses it, and before the first property that uses the mark.
template <> constexpr bool qor_ns::SCC_IsConcreteHandle<ConcreteHandle> = true;

namespace {

// Hands out the object itself, and remembers the one that it is given.
template <class Handle> class NetProperty : public SCC_TypedProperty<Handle> {
public:
    int HasSetMethod() const override { return writable; }

    bool writable = true;
    Handle lent;
    Handle set;

protected:
    int GetTypedValue(void* object, Handle& value, typename NetProperty::cStateSaver& saver, void*) override
    {
        // Tells the saver where to put back its handle once the value has been passed on. It holds
        // an empty one here, so lent ends up empty.
        saver.restore = &lent;
        value.Attach(object, nullptr, nullptr);
        // A null object gives an invalid handle and so the answer 0.
        return value.IsValid();
    }
    int SetTypedValue(void*, Handle& value, void*) override
    {
        set = value;
        return 1;
    }
};

TEST(TypedProperty, PassesTheHandleThroughAVariant)
{
    Net net;
    SCC_SharedPointer<NetProperty<ConcreteHandle>> property = new NetProperty<ConcreteHandle>;
    property->lent.Attach(&net, nullptr, nullptr);
    SCC_Variant value;
    EXPECT_EQ(1, property->GetRawValue(&net, value));
    EXPECT_EQ(&net, static_cast<void*>(value));
    EXPECT_FALSE(property->lent.IsValid()) << "was given back what the saver held";

    EXPECT_EQ(1, property->SetValue(&net, value));
    EXPECT_EQ(&net, property->set);
    // A failed read leaves the net from before in the variant.
    EXPECT_EQ(0, property->GetRawValue(nullptr, value));
    EXPECT_EQ(&net, static_cast<void*>(value));
}

TEST(TypedProperty, StoresNothingButObjects)
{
    Net net;
    SCC_SharedPointer<NetProperty<ConcreteHandle>> property = new NetProperty<ConcreteHandle>;
    // An empty variant is accepted and means no object, whereas a text is refused.
    EXPECT_EQ(1, property->SetValue(&net, SCC_Variant()));
    EXPECT_EQ(0, property->SetValue(&net, "a net"));
    EXPECT_EQ(1, property->SetValue(&net, &net, true));
    property->writable = false;
    // Answers 1 although there is no set method, so success doesn't prove that something was
    // stored.
    EXPECT_EQ(1, property->SetValue(&net, &net));
    EXPECT_FALSE(property->set.IsValid());
}

TEST(TypedProperty, OverAGeneratedHandleHasOnlyTheTypedOperations)
{
    Net net;
    SCC_SharedPointer<NetProperty<GeneratedHandle>> property = new NetProperty<GeneratedHandle>;
    SCC_Variant value = 5;
    EXPECT_EQ(0, property->GetRawValue(&net, value));
    EXPECT_EQ(SCC_Variant(5), value);
    EXPECT_EQ(1, property->SetValue(&net, &net));
    // The write was answered with 1 but never came to SetTypedValue.
    EXPECT_FALSE(property->set.IsValid());
}

TEST(TypedProperty, AsksTheHandleTypeForWhatASearchOffers)
{
    EXPECT_EQ(nullptr, SCC_GetPropFilter<ConcreteHandle>(nullptr));
    EXPECT_EQ(nullptr, SCC_GetRelations<ConcreteHandle>());
    SCC_Relation relation;
    EXPECT_FALSE(SCC_GetRelationsIter<ConcreteHandle>().GetNext(relation));
}

// A collection of objects is a property and a container at once, with one count.
class Collection : public SCC_TypedProperty<GeneratedHandle>, public SCL::cCollection {
public:
    explicit Collection(bool& deleted) : m_deleted(deleted) {}
    ~Collection() override { m_deleted = true; }

private:
    // Refers to a variable of the test, which has to outlive the collection.
    bool& m_deleted;
};

TEST(TypedProperty, SharesItsCountWithACollection)
{
    bool deleted = false;
    SCC_SharedPointer<SCL::cCollection> container = new Collection(deleted);
    // Goes down to the whole object and up to its other base. If each base had a count of its own,
    // clearing container would delete the object while property still points to it.
    SCC_SharedPointer<SCC_StdProperty> property = static_cast<Collection*>(container.get());
    container = nullptr;
    EXPECT_FALSE(deleted);
    property = nullptr;
    EXPECT_TRUE(deleted);
}

} // namespace
