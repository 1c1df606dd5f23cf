#pragma once

#include "schema/common/collection.h"
#include "schema/common/exchange/loader.h"
#include "schema/common/handle.h"
#include "schema/common/property_node.h"
#include "schema/common/storage/loader.h"

namespace sdb {

// The base of the generated handle of a type. `T::Facts` are the type's tables.
template <class T> class Object : public Handle {
public:
    using Generated = T;

    Object() : Handle(T::Facts.id) {}
    const TypeFacts& GetFacts() const override { return T::Facts; }

    static std::int64_t GetCount(const SDB_Database* database) { return CountOf(T::Facts, database); }
    // Orders two objects by name, and numbers in names by their value.
    static int DefaultSort(void* const& a, void* const& b) { return CompareNames(a, b); }
    using cDefaultSort = NameSort;

    // All objects of the type: sorted by name, or as they come. Such a list stays right while the design changes:
    //     DVQ_BeoNet::Collection nets(&design, true);
    //     for (DVQ_BeoNet net; nets.GetNextHandle(net);)
    // Its listeners hear once more while it is destroyed: declare what they use before it, or remove them first.
    using Collection = TypeCollection<T>;
    using cSelector = TypeSelector<T>;
    using cContainer = TypeContainer<T>;

    // Saves and loads the objects of the type, in the section that bears its schema name. The caller owns the loader.
    using Loader = TypeLoader<T>;
    static Loader* GetLoader(SDB_Database* database) { return new Loader(database); }

    // The tree of property nodes, made on the first call.
    static qor_ns::SCC_PropNode* GetPropList() { return PropertyNodes(T::Facts); }

    // A property whose value is an object can't be searched by.
    static qor_ns::SCC_StdPropFilter* GetPropFilter(qor_ns::SCC_StdProperty*) { return nullptr; }
    static qor_ns::SCC_StdProperty* GetRelations() { return nullptr; }
    static qor_ns::SCC_RelationsIter GetRelationsIter() { return {}; }

protected:
    // Types that are exchanged. The caller owns the loader.
    using DVQLoader = StandardLoader<T>;
    static DVQ_InputInterface_DB* GetDVQLoader(SDB_Database* database) { return new DVQLoader(database); }
};

} // namespace sdb

// A concrete handle is what a type's users hold; its generated base isn't.
template <class H>
requires std::derived_from<H, sdb::Object<typename H::Generated>>
constexpr bool qor_ns::SCC_IsConcreteHandle<H> = !std::same_as<H, typename H::Generated>;
