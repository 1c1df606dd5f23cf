// What users do with things of their own.

#include "schema/common/children.h"
#include "schema/models/PkgModel.h"
#include "tests/core/whole/places.h"
#include "tests/core/whole/story.h"

using sdb::AnyHandle;
using Own = std::shared_ptr<OwnThing>;

void Story::WorkOnOwn()
{
    const Own own = m_own.empty() ? nullptr : m_own[m_chance.Below(int(m_own.size()))];
    if (!own || m_chance.Below(3) == 0)
        return MakeAnyOwn(*OwnSorts[m_chance.Below(int(OwnSorts.size()))], AnyOwnName());
    if (!Find(*own, *m_design).IsValid()) // it waits
        return;
    switch (m_chance.Below(4)) {
    case 0:
        return RenameOwn(*own, AnyOwnName());
    case 1:
        return PassOwnNamesOn(*own);
    case 2:
        return MoveOwn(own);
    default:
        return DeleteOwn(own);
    }
}

std::string Story::AnyOwnName()
{
    return m_chance.Any<std::string>({"A", "B", "C", "Spacing", "Value"});
}

void Story::MakeAnyOwn(const Sort& sort, const std::string& name)
{
    const auto [owner, thing] = AnyPlace(sort);
    if (owner || thing || &sort != &Attribute)
        MakeOwn(sort, name, owner, thing);
}

void Story::MakeOwn(const Sort& sort, const std::string& name, const Own& owner, int thing)
{
    // For now it is called by its value, since some types refuse a name that another object bears.
    const std::string value = m_chance.NewText("o");
    const Own own = m_own.emplace_back(std::make_shared<OwnThing>(OwnThing{&sort, value, value}));
    Make(*own, *m_design);
    PutOwn(own, owner, thing);
    text += "makes " + own->Tell() + (thing ? " in " + m_sent.Tell(thing) : "") + "; ";
    RenameOwn(*own, name);
}

// For another one, since without a value only the name tells two apart. What is imported keeps its name, which tells it
// from a new one in the next session.
bool Story::IsReserved(const OwnThing& own, const std::string& name) const
{
    for (const OwnThing& imported : m_imported)
        if (own.sort == imported.sort && (own.value == imported.value || name == imported.name))
            return true;
    return !own.sort->value && std::ranges::any_of(m_own, [&](const auto& each) {
        return each->sort == own.sort && each->ShortName() == name;
    });
}

void Story::RenameOwn(OwnThing& own, const std::string& name)
{
    AnyHandle object = Find(own, *m_design);
    if (IsReserved(own, name) || !object.SetValue(*own.sort->type.Property("Name"), qor_ns::SYS_String(name)))
        return;
    text += "calls " + own.Tell();
    own.name = object.GetName();
    text += ' ' + own.name + "; ";
}

// Each of one sort takes the name of the one before it.
void Story::PassOwnNamesOn(OwnThing& first)
{
    std::string freed = first.ShortName();
    RenameOwn(first, m_chance.NewText("N"));
    for (const Own& own : m_own)
        if (own->sort == first.sort && own.get() != &first && Find(*own, *m_design).IsValid()) {
            const std::string name = own->ShortName();
            RenameOwn(*own, freed);
            freed = name;
        }
    RenameOwn(first, freed);
}

// For an own one, only older ones, so that nothing comes to lie in itself.
std::pair<Own, int> Story::AnyPlace(const Sort& sort, const OwnThing* own)
{
    const auto holds = [&](const Sort& place) {
        return &sort == &Attribute ? place.type.Child("GoAttribute") != nullptr
                                   : std::ranges::count(sort.owners, &place) > 0;
    };
    if (const int thing = m_chance.Below(2) ? AnyThere(holds) : 0; thing && !m_decided.IsDeleted(thing, m_sent))
        return {nullptr, thing};
    std::vector<Own> owners;
    for (auto each = m_own.begin(); each != m_own.end() && each->get() != own; ++each)
        if (holds(*(*each)->sort) && Find(**each, *m_design).IsValid())
            owners.push_back(*each);
    return {owners.empty() ? nullptr : owners[m_chance.Below(int(owners.size()))], 0};
}

void Story::PutOwn(const Own& own, const Own& owner, int thing)
{
    AnyHandle object = Find(*own, *m_design);
    if (owner) {
        AnyHandle place = Find(*owner, *m_design);
        MoveTo(place, object);
    } else if (thing) {
        MoveTo(*Find(thing, m_sent, *m_design), object);
    }
    own->owner = owner;
    own->isPlaced = thing;
    m_decided.Place(own, thing);
}

void Story::MoveOwn(const Own& own)
{
    const auto [owner, thing] = AnyPlace(*own->sort, own.get());
    if (!owner && !thing)
        return;
    text += "moves " + own->Tell() + " to " + (owner ? owner->Tell() : m_sent.Tell(thing)) + "; ";
    PutOwn(own, owner, thing);
}

// A new one may take its name.
void Story::DeleteOwn(const Own& own)
{
    if (m_isFromFiles && std::ranges::count(m_imported, own->value, &OwnThing::value)) // stays away or comes again
        return;
    text += "deletes " + own->Tell() + "; ";
    AnyHandle object = Find(*own, *m_design);
    DeleteWithAttributes(object);
    ForgetOwn(own);
    if (m_chance.Below(2))
        MakeAnyOwn(*own->sort, own->ShortName());
}

void Story::ForgetOwn(const Own& own)
{
    m_decided.Place(own, 0);
    std::erase(m_own, own);
    for (const Own& part : std::vector(m_own))
        if (part->owner == own) {
            part->owner = nullptr;
            if (part->IsAttribute())
                ForgetOwn(part);
        }
}

void Story::RememberOwn()
{
    for (const Own& own : m_own)
        if (const AnyHandle object = Find(*own, *m_design); object.IsValid()) {
            const std::string shortName = own->ShortName();
            own->name = object.GetName(); // begins with that of its component, which a client may have renamed
            EXPECT_EQ(shortName, own->ShortName()) << text;
            own->isBeside |= !own->isPlaced && m_decided.HasNamesake(*own, m_sent);
        }
}

void Story::Import()
{
    for (const OwnThing& imported : m_imported) {
        if (DVQ_PkgModel known; !known.GetByName(m_design.get(), imported.name.c_str()))
            Make(imported, *m_design);
        if (std::ranges::none_of(m_own, [&](const Own& own) { return own->value == imported.value; }))
            m_own.push_back(std::make_shared<OwnThing>(imported));
    }
}
