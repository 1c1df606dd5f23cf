/*
 * Checks how findings of both kinds take over the drawings and references that a client sends as
 * temporary objects. Such an object has a negative id and is named as the strong child of a
 * finding; the finding then gets a copy of its own, and the temporary one is deleted. The fixture
 * does these two steps in Send, with Draw and Refer for the two types, and the tests then count
 * what the finding has. What is a copy already isn't made again, so the order in which things are
 * sent and deleted matters.
 */
#include "tests/schema/verification/findings.h"

using namespace findings;
using namespace qor_ns;

namespace {

template <class Kind> class Adoption : public testing::Test {
protected:
    using Finding = typename Kind::Finding;
    using Drawing = typename Kind::Drawing;
    using Reference = DVQ_GoObjectReference;

    // Sends the object, and then names it as the finding's strong child.
    template <class T> void Send(std::int64_t id, std::vector<Call> calls, std::int64_t finding = 1)
    {
        // The object has to exist before the finding names it, since an unknown strong child is
        // passed over.
        design.Receive({Uid<T>(id), std::move(calls)});
        design.Receive({Uid<Finding>(finding), {StrongChild(Uid<T>(id))}});
    }
    // The id -1 can be used for each drawing and reference in turn, because the one before is gone
    // once it has been copied.
    void Draw(std::vector<Call> calls, std::int64_t finding = 1) { Send<Drawing>(-1, std::move(calls), finding); }
    void Refer(DVQ_UID target, std::int64_t finding = 1) { Send<Reference>(-1, {Target(target)}, finding); }

    Finding Found(std::int64_t id = 1) const { return design.Get<Finding>(id); }
    template <class T> std::int64_t Count() const { return T::GetCount(&design); }

    // Their left edges.
    std::string Drawings(std::int64_t finding = 1) const
    {
        std::string list;
        SYS_Box box;
        // A drawing without a shape has no extents and is listed as "none", so that it still
        // counts.
        for (Drawing drawing; (Found(finding).*Kind::GetNextDrawing)(&drawing);)
            Append(list, drawing.GetExtents(&box) ? std::to_string(box.left) : "none");
        return list;
    }

    Design design;
};

} // namespace

TYPED_TEST_SUITE(Adoption, BothKinds);

TYPED_TEST(Adoption, CopiesADrawingAndAReferenceAndDeletesTheTemporaryOnes)
{
    this->Draw({Square(500, 3), Long(17, 255)});
    this->template Send<DVQ_GoObjectReference>(-1, {Target({9, 2030}), Name("sent")});
    // The extents come back as a tenth of what was sent: 500 gives 50.
    EXPECT_EQ("50", this->Drawings());
    EXPECT_EQ(1, this->template Count<typename TypeParam::Drawing>());
    EXPECT_EQ(1, this->template Count<DVQ_GoObjectReference>());

    typename TypeParam::Drawing drawing;
    SCL::cSharedPtr<SDBAIF::iGeomLayer> layer;
    ASSERT_TRUE(drawing.GetFirst(&this->design) && drawing.GetGeometry(nullptr, layer.Receive()));
    EXPECT_EQ(this->design.GetGeomLayer(3), layer.get());
    EXPECT_EQ(255, drawing.GetColor());

    DVQ_GoObjectReference reference;
    ASSERT_TRUE(this->Found().GetNextGoObjectReference(&reference));
    EXPECT_EQ(DVQ_UID(9, 2030), reference.GetUid());
    // Only the target is copied; the name that was sent with the temporary reference is not.
    EXPECT_EQ("", reference.GetName());

    // Starts as -1, the id of the temporary objects, so that a copy passes only with an id of its
    // own.
    std::int64_t uid = -1;
    EXPECT_TRUE(drawing.GetUID(uid) && uid >= 0);
    EXPECT_TRUE(reference.GetUID(uid) && uid >= 0);
    EXPECT_FALSE(drawing.IsModified() || reference.IsModified());
}

TYPED_TEST(Adoption, TakesEachGeometryOnce)
{
    using Drawing = typename TypeParam::Drawing;
    // This drawing has an id of its own and names its parent, so it isn't a copy. The first
    // temporary one with the same shape is therefore still added, which gives "10 10".
    this->design.Receive({Uid<Drawing>(5), {Square(100), Parent(Uid<typename TypeParam::Finding>(1))}});
    const struct {
        const char* what;
        std::vector<Call> calls;
        const char* drawings;
    } steps[] = {
        {"one that was sent for itself doesn't count", {Square(100)}, "10 10"},
        {"the same again", {Square(100), Long(17, 1)}, "10 10"},
        {"on another layer", {Square(100, 2)}, "10 10"},
        {"at another place", {Square(200)}, "10 10 20"},
        {"without a shape", {}, "10 10 20 none"},
        {"without a shape again", {}, "10 10 20 none"},
    };
    for (const auto& [what, calls, drawings] : steps) {
        this->Draw(calls);
        EXPECT_EQ(drawings, this->Drawings()) << what;
    }
    // The drawing sent for itself and three copies; no temporary one is left among them.
    EXPECT_EQ(4, this->template Count<Drawing>());

    // What finding 1 has taken doesn't count for finding 2, which gets its own copy of the same
    // square.
    this->Draw({Square(100)}, 2);
    EXPECT_EQ("10", this->Drawings(2));
    Drawing adopted;
    (this->Found(2).*TypeParam::GetNextDrawing)(&adopted);
    adopted.Delete();
    this->Draw({Square(100)}, 2);
    EXPECT_EQ("", this->Drawings(2)) << "what the user has deleted doesn't come back";
    // What was taken before is forgotten along with the finding, so the new one with the same id
    // takes the square again.
    this->Found(2).Delete();
    this->Draw({Square(100)}, 2);
    EXPECT_EQ("10", this->Drawings(2));
}

TYPED_TEST(Adoption, RefersToEachObjectOnce)
{
    using Reference = DVQ_GoObjectReference;
    // A long list is searched in another way than a short one.
    for (const int others : {0, 100}) {
        SCOPED_TRACE(others);
        const std::int64_t finding = others + 1;
        const Call parent = Parent(Uid<typename TypeParam::Finding>(finding));
        const auto added = [&] { return this->Found(finding).GetGoObjectReferenceCount() - others; };
        // The second round sends the same targets again and must add nothing, so the count stays
        // at the number of others.
        for (int round = 0; round < 2; ++round)
            for (int id = 0; id < others; ++id)
                this->Refer({id, 2031}, finding);
        EXPECT_EQ(0, added());

        // A target is the same only if both its id and its type code are. Of these five, {1,
        // 2030}, {2, 2030} and {1, 2038} are new, and the other two repeat them.
        for (const DVQ_UID target : {DVQ_UID(1, 2030), {1, 2030}, {2, 2030}, {1, 2038}, {2, 2030}})
            this->Refer(target, finding);
        EXPECT_EQ(3, added());

        this->design.Receive({Uid<Reference>(finding), {Target({3, 2030}), parent}});
        this->Refer({3, 2030}, finding);
        EXPECT_EQ(4, added()) << "one that was sent for itself counts";
        // The same reference now points to 4 instead of 3, so 3 is free to be added once more.
        this->design.Receive({Uid<Reference>(finding), {Target({4, 2030})}});
        this->Refer({3, 2030}, finding);
        EXPECT_EQ(5, added()) << "but not for what it referred to before";
        this->Refer({4, 2030}, finding);
        EXPECT_EQ(5, added()) << "but for what it refers to now";
        this->design.OnDeleteObject(Uid<Reference>(finding));
        this->Refer({4, 2030}, finding);
        EXPECT_EQ(5, added()) << "nor once it is deleted";

        // This one is a child of the finding already when it is named as a strong child. It must
        // not be taken for an existing reference to 5, or it would be deleted without a copy.
        this->template Send<Reference>(-1, {Target({5, 2030}), parent}, finding);
        EXPECT_EQ(6, added()) << "a temporary one that names its parent isn't its own like";
        this->Found(finding).Delete();
        EXPECT_EQ(0, this->template Count<Reference>());
    }
}

TYPED_TEST(Adoption, LeavesAloneWhatIsNoTemporaryChildOfAFinding)
{
    using Finding = typename TypeParam::Finding;
    for (const sdb::TypeFacts* type : {&TypeParam::Drawing::Facts, &SDB_GoObjectReference::Facts}) {
        SCOPED_TRACE(type->name);
        const auto uid = [&](std::int64_t id) { return DVQ_UID(id, type->code); };
        const auto children = [&] { return this->Found().GetHandle()->GetCount(Finding::Facts.Child(type->name)->id); };
        this->design.Receive({uid(0)});
        this->design.Receive({uid(-1)});
        // None of the three is copied: 0 isn't a temporary id, and 12 and -2 don't exist.
        this->design.Receive({Uid<Finding>(1), {StrongChild(uid(0)), StrongChild(uid(12)), StrongChild(uid(-2))}});
        // The temporary object does exist here, but no update of a finding is under way to which
        // it could belong.
        EXPECT_EQ((std::is_same_v<TypeParam, Results> ? 0 : 2), this->design.OnAddStrongChildRelation(uid(-1)));
        EXPECT_EQ(2, this->design.GetCount(type->id));
        EXPECT_EQ(0, children());

        // As plain children both objects are only linked, even the one with -1, and they outlive
        // the finding.
        this->design.Receive({Uid<Finding>(1), {Child(uid(0)), Child(uid(-1))}});
        EXPECT_EQ(2, children());
        this->Found().Delete();
        EXPECT_EQ(2, this->design.GetCount(type->id));
    }
}

TYPED_TEST(Adoption, LeavesNoCopyBehindWhenTheFindingGoes)
{
    using Drawing = typename TypeParam::Drawing;
    this->Draw({Square(100)});
    this->Refer({1, 2030});
    for (const sdb::TypeFacts* type : {&Drawing::Facts, &SDB_GoObjectReference::Facts}) {
        const DVQ_UID temporary(-1, type->code);
        this->design.Receive({temporary});
        // The listener is set up after the temporary object has come in, so the next one made is
        // the copy. The finding is thus deleted in the midst of the copying, and neither that copy
        // nor the earlier ones may stay behind.
        const OnNextMade listener(this->design, *type, [&] { this->Found().Delete(); });
        this->design.Receive({Uid<typename TypeParam::Finding>(1), {StrongChild(temporary)}});
        EXPECT_EQ(0, this->template Count<Drawing>() + this->template Count<DVQ_GoObjectReference>()) << type->name;
    }
}
