#pragma once

#include "platform/core/container.h"
#include "platform/utility/convertor.h"
#include "platform/utility/relations.h"
#include "platform/utility/variant.h"

namespace qor_ns {

class SCC_StdPropFilter;

// Reads and writes one property of whichever object it is given. 0 means no, or that nothing was read or written. The
// context is only passed on.
class iProperty {
public:
    virtual ~iProperty() = default;
    // The stored value. The other two deal in the displayed one.
    virtual int GetRawValue(void* object, SCC_Variant& value, void* context = nullptr) = 0;
    virtual int GetValue(void* object, SCC_Variant& value, void* context = nullptr) = 0;
    virtual int SetValue(void* object, const SCC_Variant& value, int validateOnly = 0, void* context = nullptr) = 0;
};

// The base of all property objects. A property overrides GetRawValue; one that can be written, HasSetMethod and
// SetRawValue too. Each call that asks for a property object makes a new one, to be kept in an SCC_SharedPointer; see
// SCC_PropNode for those of the object types.
//
// A property without a value of its own shows and sets that of its data source. So the choice of an enumeration shows
// the number in its source by name. Any other property only keeps its source.
class SCC_StdProperty : public virtual SCL::tRefCounted<SCL::iRefCounted>, public SCL::iEventClient, public iProperty {
public:
    // The schema ids whose events concern the property.
    void GetEventMask(SCL::iEventMask& mask) const override;

    int GetRawValue(void* object, SCC_Variant& value, void* context = nullptr) override;
    int GetValue(void* object, SCC_Variant& value, void* context = nullptr) override;
    // A locked or read-only property refuses. A value that can't be converted is taken, but changes nothing.
    int SetValue(void* object, const SCC_Variant& value, int validateOnly = 0, void* context = nullptr) override;
    virtual int HasSetMethod() const;

    // 0: not locked. 1: locked by what the design inherits from. 2: locked.
    virtual int IsLocked(void* object) const;
    virtual void SetLocked(void* object, int state);

    int GetDefaultValue(void* object, SCC_Variant& value, void* context = nullptr);
    int HasDefaultValue(void* object, void* context = nullptr);
    int ResetToDefault(void* object, void* context = nullptr);

    // These take all objects of a container: they read the value that all share, and change all or none.
    int GetValue(SCL::iContainer* objects, SCC_Variant& value, void* context = nullptr);
    int SetValue(SCL::iContainer* objects, const SCC_Variant& value, int validateOnly = 0, void* context = nullptr);
    int IsLocked(SCL::iContainer* objects) const; // the highest state
    void SetLocked(SCL::iContainer* objects, int state);
    int GetDefaultValue(SCL::iContainer* objects, SCC_Variant& value, void* context = nullptr);
    int HasDefaultValue(SCL::iContainer* objects, void* context = nullptr);
    int ResetToDefault(SCL::iContainer* objects, void* context = nullptr);
    // Whether several objects can be given one value at once. The names of pins, for example, have to differ.
    int IsGroupSetAllowed() const { return m_groupSetAllowed; }
    void AllowGroupSet(int allow) { m_groupSetAllowed = allow; }

    SCC_StdProperty* GetDataSource() const { return m_dataSource.get(); }
    SCC_StdProperty* SetDataSource(SCC_StdProperty* source);
    const SYS_String& GetValidation() const { return m_validation; }
    void SetValidation(const SYS_String& validation) { m_validation = validation; }
    SCC_SharedPointer<SCC_Convertor> GetConvertor() const { return m_convertor; }
    void SetConvertor(const SCC_SharedPointer<SCC_Convertor>& convertor) { m_convertor = convertor; }

    // A search by this property offers a new filter, a new choice of the relations, and the relations themselves.
    virtual SCC_StdPropFilter* GetFilter() { return nullptr; }
    virtual SCC_StdProperty* GetRelations() { return nullptr; }
    virtual SCC_RelationsIter GetRelationsIter() { return SCC_RelationsIter(); }

protected:
    // Stores the value, or only tells whether the property takes it.
    virtual int SetRawValue(void* object, const SCC_Variant& value, int validateOnly, void* context);
    virtual int GetRawDefault(SCC_Variant& value) const;
    // This class has none, and a derived one has unless it says otherwise.
    virtual bool HasOwnValue() const;

private:
    SCC_StdProperty* ShownSource() const { return m_dataSource && !HasOwnValue() ? m_dataSource.get() : nullptr; }
    int Reset(void* object, int validateOnly, void* context);
    bool MayChange(SCL::iContainer* objects) const;

    SCL::cSharedPtr<SCC_StdProperty> m_dataSource;
    SCC_SharedPointer<SCC_Convertor> m_convertor;
    SYS_String m_validation;
    int m_groupSetAllowed = 1;
};

} // namespace qor_ns
