/*
 * Checks a database object that hands its calls on to the design attached to it, makes names that
 * aren't taken, and keeps collections of what is selected or highlighted. A derived Layer names
 * the properties that mark an object and supplies a container for a type. The collection then
 * lists the objects whose property is set, and follows when the property changes, when an object
 * is deleted and when another design is attached.
 */
#include "platform/database/database.h"
#include "tests/platform/database/design.h"
#include "tests/platform/database/follower.h"

namespace qor_ns::SDBAIF {

using SCL::cCollection;
using SYSDB::External::cDatabase;
using SYSDB::External::cDBContainer;

class Databases : public DesignTest {};

TEST_F(Databases, AnswerNothingUntilTheyAreAttached)
{
    cDatabase database;
    DBUID id{"Part"};
    std::int64_t uid = 0, counter = 0;
    SYS_String name;
    SYSDB::External::cHandle handle;
    SYSDB::External::cGeomStackup stackup;
    // The first pass runs without a design, the second with the one attached at the end of the
    // first. The count is above 0 then because Create has just made a part.
    for (const bool attached : {false, true}) {
        EXPECT_EQ(attached ? design.get() : nullptr, database.GetObject());
        EXPECT_EQ(attached, database.InitID(&id, false));
        EXPECT_EQ(attached, database.Create(&part) != nullptr);
        EXPECT_EQ(attached, database.GetNextUID(&part, uid));
        EXPECT_EQ(attached, database.GetUniqueName(name, &part, "U", counter));
        EXPECT_EQ(attached, database.GetGeomStackup("board", stackup, true));
        EXPECT_EQ(attached, bool(stackup));
        EXPECT_EQ(attached, database.GetCount(&part) > 0);
        EXPECT_EQ(attached, database.GetTypesCount() > 0);
        EXPECT_FALSE(database.GetByUID(&part, 1, handle));
        EXPECT_EQ(nullptr, database.GetSelector(&part));
        database.AddListener(nullptr, &part);
        database.Attach(design.get(), nullptr);
    }
    database.Clear();
    EXPECT_EQ(0, design->GetCount(&part));
}

TEST_F(Databases, MakeUniqueNames)
{
    cDatabase database;
    database.Attach(design.get(), nullptr);
    std::int64_t counter = 1;
    // The bare name comes first, then numbers from the counter. U3 is taken by the part added in
    // each pass, so the fourth call skips to U4.
    for (const char* expected : {"U", "U1", "U2", "U4", "U5"}) {
        SYS_String name;
        EXPECT_TRUE(database.GetUniqueName(name, &part, "U", counter));
        EXPECT_EQ(expected, name);
        AddPart(name.c_str());
        AddPart("U3");
    }
    SYS_String name;
    // It never went through InitID, so no name can be made for it.
    const DBUID unnumbered{"Part"};
    EXPECT_FALSE(database.GetUniqueName(name, &unnumbered, "U", counter));
    EXPECT_TRUE(database.GetUniqueName(name, &part, "", counter));
    EXPECT_NE("", name);
}

namespace {

// A layer above the database that knows how its types are selected.
class Layer : public SYSDB::External::cDatabase {
public:
    // Only references are kept, so both ids have to outlive the layer.
    Layer(const DBUID& selected, const DBUID& highlighted) : m_selected(selected), m_highlighted(highlighted) {}
    const DBUID* GetSelectionPropId(const DBUID*) const override { return &m_selected; }
    const DBUID* GetHighlightPropId(const DBUID*) const override { return &m_highlighted; }

protected:
    cCollection* CreateSelector(const DBUID* type) override
    {
        // The collection gets a bare pointer, so the layer holds on to the container for as long
        // as it lives itself.
        m_containers.emplace_back(new cDBContainer(GetObject(), type));
        return new cCollection(m_containers.back().get(), false);
    }

private:
    const DBUID& m_selected;
    const DBUID& m_highlighted;
    std::vector<SCL::cSharedPtr<cDBContainer>> m_containers;
};

} // namespace

TEST_F(Databases, ListWhatIsSelected)
{
    const DBUID selected = Number("Pin\nSelected"), highlighted = Number("Pin\nHighlighted");
    design->DeclareTransient(&selected);
    Layer layer(selected, highlighted);
    layer.Attach(design.get(), nullptr);

    cCollection* const selector = layer.GetSelector(&pin);
    cCollection* const highlighter = layer.GetHighlighter(&pin);
    EXPECT_EQ(selector, layer.GetSelector(&pin));
    EXPECT_NE(selector, highlighter);
    EXPECT_EQ(Objects(), Content(*selector));

    iDBObject* const a = AddPin();
    iDBObject* const b = AddPin();
    b->SetProp(&selected, true);
    a->SetProp(&highlighted, true);
    EXPECT_EQ(Objects{b}, Content(*selector));
    EXPECT_EQ(Objects{a}, Content(*highlighter));
    a->SetProp(&selected, true);
    // b was selected first, yet a is listed first: the order doesn't follow that of selecting.
    EXPECT_EQ((Objects{a, b}), Content(*selector));
    b->SetProp(&selected, false);
    EXPECT_EQ(Objects{a}, Content(*selector));

    EXPECT_TRUE(selector->RemoveHandle(a));
    EXPECT_FALSE(selector->RemoveHandle(a));
    EXPECT_TRUE(selector->AddHandle(b));
    EXPECT_FALSE(selector->AddHandle(AddPart())) << "of another type";
    EXPECT_EQ(Objects{b}, Content(*selector));
    EXPECT_TRUE(selector->AddHandle(a));
    // Clearing through a second collection laid over the selector takes the marks away and deletes
    // no pin, as the count of 2 shows.
    SCL::cCollection(selector).Clear();
    EXPECT_EQ(Objects(), Content(*selector));
    EXPECT_EQ(2, design->GetCount(&pin));

    selector->AddHandle(a);
    a->Delete();
    EXPECT_EQ(Objects(), Content(*selector));
    // Without the filter all pins of the container show through, so b is listed though it's no
    // longer selected.
    selector->SetFilter(nullptr);
    EXPECT_EQ(Objects{b}, Content(*selector));
}

TEST_F(Databases, LetAListenerAskForTheSelectionOfTheNextDesign)
{
    const DBUID selected = Number("Pin\nSelected"), highlighted = Number("Pin\nHighlighted");
    Layer layer(selected, highlighted);
    layer.Attach(design.get(), nullptr);
    struct Listener : SCL::tListener<SCL::iListener> {
        void OnEvent(int event, void*, void*) override
        {
            // Runs in the middle of Attach. What GetSelector returns here has to be the collection
            // that is still in use afterwards, and it has to list the pin that was selected in the
            // new design beforehand.
            if (event == SCL::iContainer::AllChanged)
                found = layer->GetSelector(type);
        }
        Layer* layer;
        const DBUID* type;
        cCollection* found = nullptr;
    } listener;
    listener.layer = &layer;
    listener.type = &pin;
    layer.GetSelector(&pin)->AddListener(&listener);

    const auto next = CreateDatabase();
    iDBObject* const chosen = next->Create(&pin);
    chosen->SetProp(&selected, true);
    layer.Attach(next.get(), nullptr);
    EXPECT_EQ(layer.GetSelector(&pin), listener.found);
    EXPECT_EQ(Objects{chosen}, Content(*listener.found));
}

} // namespace qor_ns::SDBAIF
