/*
 * Passes a layer's requests on to the attached root, and answers false, null or 0 while there is
 * none. GetSelector and GetHighlighter get the marking property of a type from the layer and share
 * MarkedBy, which keeps one collection for each property in m_marked until Attach is called again.
 * Such a collection filters its parent, the collection of all objects of the type, by that
 * property, so adding or removing an object there merely writes the property.
 */
#include "platform/database/database.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace SYSDB::External {

namespace {

class TrueProperty : public SCL::tRefCounted<SCL::iRefCounted>, public SCL::iFilter {
public:
    // Only the pointer is kept, so the id must outlive the filter.
    explicit TrueProperty(const DBUID* property) : m_property(property) {}
    bool Meets(void* object) const override
    {
        bool value = false;
        // An object for which GetProp fails counts as unmarked.
        return object && static_cast<const iDBObject*>(object)->GetProp(m_property, value) && value;
    }

private:
    const DBUID* m_property;
};

// The objects of a type that are marked by a property. They come and go by being marked.
class Marked : public SCL::cCollection {
public:
    Marked(SCL::cCollection* all, const DBUID* property) : m_all(all), m_property(property)
    {
        SetParent(all);
        SetFilter(new TrueProperty(property));
    }
    // Members are destroyed after this body but before the base class, so the tie to the parent is
    // undone while m_all still holds it.
    ~Marked() override { SetParent(nullptr); }

    bool AddHandle(void* object) override { return Mark(object, true); }
    bool RemoveHandle(void* object) override { return Mark(object, false); }

private:
    bool Mark(void* object, bool value)
    {
        // An object outside the parent collection is refused before anything is written to it.
        return m_all->FindHandle(object) && static_cast<iDBObject*>(object)->SetProp(m_property, value) > 0;
    }

    const SCL::cSharedPtr<SCL::cCollection> m_all;
    const DBUID* const m_property;
};

} // namespace

cDatabase::~cDatabase() = default;

void cDatabase::Attach(iDatabase* root, iIDSet* /*ids*/)
{
    // A listener that hears that these go may ask for new ones.
    const auto former = std::exchange(m_marked, {});
    // The former collections are released only when the function ends. A listener that asks during
    // that finds m_marked empty and the new root in place.
    m_root = root;
}

bool cDatabase::InitID(DBUID* id, bool create)
{
    return m_root && (create ? m_root->AssignID(id) : m_root->FindID(id));
}

void cDatabase::AddListener(SCL::iListener* listener, const DBUID* type)
{
    if (SCL::iEvent* events = m_root ? m_root->EventsOf(type) : nullptr)
        events->AddListener(listener);
}

iDBObject* cDatabase::Create(const DBUID* type)
{
    return m_root ? m_root->Create(type) : nullptr;
}

bool cDatabase::GetByUID(const DBUID* type, std::int64_t uid, cHandle& handle) const
{
    handle.SetHandle(m_root ? m_root->GetByUID(type, uid) : nullptr);
    return handle.IsValid();
}

bool cDatabase::GetNextUID(const DBUID* type, std::int64_t& uid)
{
    return m_root && m_root->GetNextUID(type, uid);
}

bool cDatabase::GetUniqueName(SYS_String& name, const DBUID* type, const char* base, std::int64_t& counter) const
{
    if (!m_root || !type || type->id < 0)
        return false;
    name = base;
    // With the base "R", the counter at 1, and R and R1 taken, it tries R, R1 and R2, and leaves
    // the counter at 3. An empty name is never accepted, so an empty base gives the bare number.
    while (name.empty() || m_root->GetByName(type, name.c_str()))
        name = SYS_String(base) + std::to_string(counter++);
    return true;
}

void cDatabase::Clear()
{
    if (m_root)
        m_root->Clear();
}

bool cDatabase::GetGeomStackup(const char* name, cGeomStackup& stackup, bool create)
{
    iGeomStackup* const found = m_root ? m_root->GetGeomStackup(name, create) : nullptr;
    // If nothing is found, the caller's pointer keeps what it held.
    if (found)
        stackup = found;
    return found;
}

SCL::cCollection* cDatabase::GetSelector(const DBUID* type)
{
    return MarkedBy(GetSelectionPropId(type), type);
}

SCL::cCollection* cDatabase::GetHighlighter(const DBUID* type)
{
    return MarkedBy(GetHighlightPropId(type), type);
}

SCL::cCollection* cDatabase::MarkedBy(const DBUID* property, const DBUID* type)
{
    if (!property)
        return nullptr;
    // The type matters only when the collection is made, so a property must belong to one type
    // alone. If CreateSelector gives null, the entry stays empty and the next call tries again.
    // The map keeps the reference; callers get a plain pointer.
    auto& collection = m_marked[property->id];
    if (!collection)
        if (SCL::cCollection* all = CreateSelector(type))
            collection = new Marked(all, property);
    return collection.get();
}

int cDatabase::GetTypesCount() const
{
    return m_root ? m_root->GetTypesCount() : 0;
}

std::int64_t cDatabase::GetCount(const DBUID* type) const
{
    return m_root ? m_root->GetCount(type) : 0;
}

} // namespace SYSDB::External
