/*
 * Gives objects shapes on the layers of a stackup and checks how they are replaced, searched,
 * marked as modified, saved and loaded. A shape goes in through SetShape together with a layer and
 * a key, both of which may be null, and comes back from the object itself or from a search on the
 * layer. The two must agree after each change, deletion included. Shapes are compared as text,
 * mostly with two figures: one at the origin and one that begins near x = 100.
 */
#include "platform/core/storage_tree.h"
#include "platform/database/handle.h"
#include "platform/database/loader.h"
#include "tests/platform/database/design.h"
#include "tests/platform/database/geometry/figures.h"

#include <set>

namespace qor_ns::SDBAIF {

namespace {

class ObjectShapes : public DesignTest {
protected:
    // Creates the stackup if needed and lets it grow, never shrink, until the number is valid:
    // Layer(3) makes sure of four layers, 0 to 3.
    iGeomLayer* Layer(int number, const char* stackup = "board")
    {
        iGeomStackup* const found = design->GetGeomStackup(stackup, true);
        found->SetGeomLayerCount(std::max<std::int64_t>(found->GetGeomLayerCount(), number + 1));
        return found->GetGeomLayer(number);
    }

    // An empty text stands for an object without a shape.
    static std::string ShapeOf(const iDBObject* object)
    {
        SCL::cSharedPtr<iGeomIter> shape;
        return object->GetShape(shape.Receive()) ? Text(*shape) : "";
    }

    // The shapes that meet a square round the origin.
    static std::multiset<std::string> Found(iGeomLayer* layer, const DBUID* key, double reach)
    {
        // A multiset, because two objects can have equal shapes and the order of the results does
        // not matter.
        std::multiset<std::string> found;
        SCL::cSharedPtr<iGeomIter> shapes, shape;
        if (!layer->GetObjects(-reach, -reach, reach, reach, key, 0, shapes.Receive()))
            return found;
        for (bool more = shapes->GetFirstGeom(); more; more = shapes->GetNextGeom())
            if (shapes->GetGeomIter(shape.Receive()))
                found.insert(Text(*shape));
        return found;
    }

    const DBUID antipad = Number("Antipad");
};

using Texts = std::multiset<std::string>;

const char* const small = "Circle closed filled 0,0,5";
// With its width of 2 the segment reaches one unit beyond its ends, so it begins at x = 99.
const char* const far = "Segment width=2 100,0 200,0";

} // namespace

TEST_F(ObjectShapes, TakeThePlaceOfTheOldOne)
{
    iDBObject* const object = AddPart();
    EXPECT_EQ("", ShapeOf(object));
    EXPECT_TRUE(object->SetShape(Iterator(small).get(), Layer(0), &antipad));
    SCL::cSharedPtr<iGeomIter> old;
    SCL::cSharedPtr<iGeomLayer> layer;
    // The iterator taken here must go on giving the small circle, whatever happens to the object
    // afterwards.
    EXPECT_TRUE(object->GetShape(old.Receive(), layer.Receive()));
    EXPECT_TRUE(layer == Layer(0));

    EXPECT_TRUE(object->SetShape(Iterator(far).get(), Layer(3), nullptr));
    EXPECT_EQ(far, ShapeOf(object));
    EXPECT_TRUE(object->GetShape(nullptr, layer.Receive()));
    EXPECT_EQ(3, layer->GetNumber());
    // A shape may be given back to the object it came from. Without a layer it is still the
    // object's shape, and asking for the layer clears the pointer.
    EXPECT_TRUE(object->SetShape(old.get(), nullptr, nullptr));
    EXPECT_TRUE(object->GetShape(nullptr, layer.Receive()));
    EXPECT_FALSE(layer);

    EXPECT_TRUE(object->SetShape(nullptr, nullptr, nullptr));
    EXPECT_FALSE(object->GetShape(nullptr));
    EXPECT_TRUE(object->SetShape(Iterator(far).get(), nullptr, nullptr));
    EXPECT_TRUE(object->SetShape(Iterator("").get(), Layer(0), nullptr)) << "nothing is no shape";
    EXPECT_FALSE(object->GetShape(nullptr));
    // Neither the object nor the fixture's hold on the design is needed to read the shape taken
    // earlier.
    object->Delete();
    design = nullptr;
    EXPECT_EQ(small, Text(*old));
}

TEST_F(ObjectShapes, MarkTheObjectOnlyWhenTheyChange)
{
    iDBObject* const object = AddPart();
    // Reads the mark of the geometry and that of the whole object, which must agree, then clears
    // both so that the next step sees only its own change.
    const auto isMarked = [&] {
        bool ofShape = false, ofWhole = false;
        object->GetFlag(&DBUID_Modified, DBUID_Geometry.id, ofShape);
        object->GetFlag(&DBUID_Modified, WholeObject, ofWhole);
        EXPECT_EQ(ofShape, ofWhole);
        object->SetFlag(&DBUID_Modified, DBUID_Geometry.id, false);
        object->SetFlag(&DBUID_Modified, WholeObject, false);
        return ofShape;
    };
    // Each of shape, layer and key changes alone once and must set the mark. Setting the same
    // three again, or removing a shape that is not there, must not.
    const struct {
        const char* shape;
        iGeomLayer* layer;
        const DBUID* key;
        bool changes;
    } steps[] = {
        {nullptr, nullptr, nullptr, false}, {small, Layer(0), nullptr, true},  {small, Layer(0), nullptr, false},
        {small, Layer(1), nullptr, true},   {small, Layer(1), &antipad, true}, {small, Layer(1), &antipad, false},
        {far, Layer(1), &antipad, true},    {nullptr, nullptr, nullptr, true}, {nullptr, nullptr, nullptr, false},
    };
    for (const auto& [shape, layer, key, changes] : steps) {
        object->SetShape(shape ? Iterator(shape).get() : nullptr, layer, key);
        EXPECT_EQ(changes, isMarked()) << (&changes - &steps[0].changes);
    }
}

TEST_F(ObjectShapes, AreFoundOnTheirLayerByTheirKey)
{
    iDBObject* const a = AddPart();
    iDBObject* const b = AddPart();
    a->SetShape(Iterator(small).get(), Layer(0), nullptr);
    b->SetShape(Iterator(far).get(), Layer(0), nullptr);
    // A reach of 98 ends just before the segment and 99 touches its edge.
    EXPECT_EQ(Texts{small}, Found(Layer(0), nullptr, 98));
    EXPECT_EQ((Texts{small, far}), Found(Layer(0), nullptr, 99)) << "its width counts";
    EXPECT_EQ(Texts(), Found(Layer(0), &antipad, 99));
    EXPECT_EQ(Texts(), Found(Layer(0, "other"), nullptr, 99));

    b->SetShape(Iterator(small).get(), Layer(0), nullptr);
    EXPECT_EQ((Texts{small, small}), Found(Layer(0), nullptr, 1));
    // The same figure under another key leaves the old one. A search without a key finds only
    // shapes without a key, so each search now finds one circle.
    a->SetShape(Iterator(small).get(), Layer(0), &antipad);
    EXPECT_EQ(Texts{small}, Found(Layer(0), nullptr, 1));
    EXPECT_EQ(Texts{small}, Found(Layer(0), &antipad, 1));
    // Changing the layer, deleting the object and removing the shape must each take the entry off
    // the old layer.
    b->SetShape(Iterator(small).get(), Layer(2), nullptr);
    EXPECT_EQ(Texts(), Found(Layer(0), nullptr, 1));
    EXPECT_EQ(Texts{small}, Found(Layer(2), nullptr, 1));
    b->Delete();
    EXPECT_EQ(Texts(), Found(Layer(2), nullptr, 1));
    a->SetShape(nullptr, nullptr, nullptr);
    EXPECT_EQ(Texts(), Found(Layer(0), &antipad, 1));
}

TEST_F(ObjectShapes, StayOffTheLayersOfOtherDesigns)
{
    // The shared pointer keeps the layer usable after its design is replaced below.
    const SCL::cSharedPtr<iGeomLayer> old(Layer(0));
    iDBObject* const gone = AddPart();
    gone->SetShape(Iterator(small).get(), old.get(), nullptr);
    design = CreateDatabase();

    EXPECT_EQ(Texts(), Found(old.get(), nullptr, 1)) << "nothing is left on it";
    iDBObject* const object = AddPart();
    object->SetShape(Iterator(far).get(), Layer(0), nullptr);
    // A layer of another design is refused, and the shape the object had before stays.
    EXPECT_FALSE(object->SetShape(Iterator(small).get(), old.get(), nullptr));
    EXPECT_EQ(far, ShapeOf(object));
    EXPECT_EQ(nullptr, design->GetGeomStackup("none", false));
    // Without a name nothing is created, even where creating is asked for.
    EXPECT_EQ(nullptr, design->GetGeomStackup(nullptr, true));
    // Layer(0) gave this stackup one layer, so 1 is just past the end.
    EXPECT_EQ(nullptr, design->GetGeomStackup("board", false)->GetGeomLayer(1));
    EXPECT_EQ(nullptr, design->GetGeomStackup("board", false)->GetGeomLayer(-1));
}

TEST_F(ObjectShapes, AreKeptInStorage)
{
    using SYSDB::External::cLoader;
    SCL::cStorageTree tree;
    SCL::iStorageItem* const item = tree.GetRoot();
    SYSDB::External::cInterface saved, loaded;
    saved.SetHandle(AddPart());
    loaded.SetHandle(AddPart());
    // The empty shape comes between the two others, so saving it must clear the circle in storage
    // and loading it must remove the one on the object.
    for (const char* shape : {small, "", far}) {
        saved.GetHandle()->SetShape(Iterator(shape).get(), Layer(2), nullptr);
        cLoader::SaveGeometry(item, saved);
        cLoader::LoadGeometry(item, loaded, Layer(1));
        EXPECT_EQ(shape, ShapeOf(loaded.GetHandle()));
    }
    // Storage notes the layer of the saved object, but the loaded one goes to the layer that the
    // caller passes.
    EXPECT_EQ(2, item->GetIntAttribute("LayerId"));
    EXPECT_EQ(Texts{far}, Found(Layer(1), nullptr, 100));

    // A text that cannot be read as a figure leaves the object's present shape alone, so the
    // extents are still those of the segment, widened by 1 on each side.
    item->SetStringAttribute("shape", "Circle of a kind");
    cLoader::LoadGeometry(item, loaded, Layer(0));
    EXPECT_EQ(far, ShapeOf(loaded.GetHandle()));
    SYS_Box box;
    EXPECT_TRUE(loaded.GetExtents(&box));
    EXPECT_EQ((SYS_Box{99, -1, 201, 1}), box);
    // After this the unreadable text brings no shape back. GetExtents then fails and also resets
    // the box, which still held the values from above.
    loaded.Invalidate();
    cLoader::LoadGeometry(item, loaded, Layer(0));
    EXPECT_FALSE(loaded.GetExtents(&box));
    EXPECT_FALSE(box.IsValid());
}

} // namespace qor_ns::SDBAIF
