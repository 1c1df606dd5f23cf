#pragma once

#include "platform/core/handle.h"
#include "platform/core/string.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace qor_ns::SCL {

// A named item of a storage tree, with attributes and child items of any name.
//
// A document can inherit from another one. The tree then shows the items of both as one: what the document itself says
// has level 0, what it inherits level 1, what that one inherits level 2, and so on. Where several say the same
// attribute, the lowest level counts, unless the item is final in a document that is inherited.
//
// Items belong to their tree, and every change is one to the document itself.
class iStorageItem {
public:
    SYS_String GetName() const { return std::string(ViewName()); }
    // A viewed text ends with a zero, and stays until the item is changed.
    virtual std::string_view ViewName() const = 0;
    // Null for the root.
    virtual iStorageItem* GetParent() const = 0;

    // The lowest level at which the item, or the named attribute, occurs. -1 for an attribute that it doesn't have.
    virtual int GetLevel(const char* attribute = nullptr) const = 0;
    // Whether an inherited document holds the item, also when the document itself does.
    virtual bool IsInherited() const = 0;
    // Puts an inherited item into the document itself, too, even if that has nothing to say of it.
    virtual void BecomeOwn() = 0;

    // A final item keeps its attributes in every document that inherits it: writing them there does nothing. Its child
    // items can still change.
    virtual bool IsFinal() const = 0;
    virtual void SetFinal(bool final) = 0;

    // The child of that name. If it is missing: a new one behind the others, or null without `create`. Callers set
    // `naming` where they look for the child that names an object; it makes no difference here.
    virtual iStorageItem* GetChild(const char* name, bool create = false, bool naming = false) = 0;

    // Walks the child items in their order: an empty cursor gives the first one. False after the last. The items may
    // change during a walk, and the cursor's own item may be removed.
    virtual bool GetNextChild(tHandle<void>& cursor, iStorageItem** child, SYS_String* name = nullptr) = 0;

    // Puts the child items into the order of their names.
    virtual void SortChildren() = 0;

    // Whether it has an attribute or a child item.
    virtual bool HasContent() const = 0;
    bool IsEmpty() const { return !HasContent(); }

    // Takes the item and all beneath it out of the document. Inherited items stay, as if they had never been changed.
    virtual void Remove() = 0;

    // Attributes. Each can be read in every form: a text as the number that it begins with, and a number as its digits.
    // A missing attribute gives the default; one that is no number, or too long for its type, gives 0.
    virtual std::optional<std::string_view> ViewAttribute(const char* name) const = 0;
    bool HasAttribute(const char* name) const { return ViewAttribute(name).has_value(); }
    bool GetStringAttribute(SYS_String* text, const char* name, const char* missing = nullptr) const;
    SYS_String GetStringAttribute(const char* name, const char* missing = nullptr) const;
    int GetIntAttribute(const char* name, int missing = 0) const;
    std::int64_t GetInt64Attribute(const char* name, std::int64_t missing = 0) const;
    double GetDoubleAttribute(const char* name, double missing = 0) const;

    virtual void SetStringAttribute(const char* name, const SYS_String& text) = 0;
    void SetIntAttribute(const char* name, int value);
    void SetDoubleAttribute(const char* name, double value);

protected:
    ~iStorageItem() = default;
};

} // namespace qor_ns::SCL
