/*
 * Builds parent and child relations between parts and pins and checks what they accept, in which
 * order they keep children, and what happens when members are removed or deleted. Include returns
 * 1 on success and a negative number on refusal. A child has one parent in an ordinary relation
 * and can have several in a shared one, while deleting a parent in an owned relation takes its
 * children along. Several tests use very long lists or very deep trees, so that work that grows
 * with the size at each step would show.
 */
#include "platform/database/author.h"
#include "tests/platform/database/design.h"

#include <functional>
#include <random>

namespace qor_ns::SDBAIF {

namespace {

class Relations : public DesignTest {
protected:
    // Checks the list three ways: by its count, forwards as a whole, and backwards from neighbour
    // to neighbour.
    void ExpectChildren(const iDBObject* parent, const Objects& expected)
    {
        EXPECT_EQ(std::int64_t(expected.size()), parent->GetCount(&partPin));
        ASSERT_EQ(expected, ChildrenOf(parent, partPin));
        const iDBObject* next = nullptr;
        // The step notes the current child as next before it moves on, so each child is compared
        // with the one before it in the list. The last child has no next and is skipped.
        for (auto child = expected.rbegin(); child != expected.rend(); next = *child++)
            ASSERT_TRUE(!next || next->GetPrevPeer(&partPin) == *child);
    }
};

} // namespace

TEST_F(Relations, TakeNothingThatCannotStandInThem)
{
    iDBObject* const parent = AddPart();
    iDBObject* const child = AddPin();
    const auto other = CreateDatabase();
    // This one is made from its key alone, without the fixture's Number or Relation.
    const DBUID unnumbered{"Part\nUnnumbered"};

    EXPECT_GT(0, parent->Include(&partPin, nullptr));
    EXPECT_GT(0, parent->Include(nullptr, child));
    EXPECT_GT(0, parent->Include(&partPin, other->Create(&pin)));
    EXPECT_GT(0, parent->Include(&partPin, design.get()));
    // None of these names a relation: an identifier without a number, two built-in properties and
    // an object type.
    for (const DBUID* id : {&unnumbered, &DBUID_UID, &DBUID_Geometry, &pin}) {
        EXPECT_GT(0, parent->Include(id, child)) << id->key;
        EXPECT_EQ(0, parent->GetCount(id)) << id->key;
    }
    // Unlike Include, these answer a missing child with 0, not with an error.
    EXPECT_EQ(0, parent->Exclude(&partPin, nullptr));
    EXPECT_EQ(0, parent->IsIncluded(&partPin, nullptr));
    EXPECT_EQ(nullptr, child->GetParent(nullptr));
}

TEST_F(Relations, AskForTheParentOnlyWhereThereCanBeSeveral)
{
    const DBUID shared = Relation("Part\nShared", {.parentType = &part, .shared = true});
    iDBObject* const parents[] = {AddPart(), AddPart()};
    iDBObject* const a = AddPin();
    iDBObject* const b = AddPin();
    iDBObject* const c = AddPin();
    // In partPin the later calls move b and then a to parents[1], which ends up with b, a, c. In
    // the shared relation parents[0] keeps a, b, and parents[1] has b, a, c.
    for (const DBUID* relation : {&partPin, &shared})
        for (const auto& [parent, child] : {std::pair{0, a}, {0, b}, {1, b}, {1, a}, {1, c}})
            parents[parent]->Include(relation, child);

    EXPECT_EQ((Objects{b, a, c}), ChildrenOf(parents[1], partPin));
    // In an ordinary relation the parent passed has no effect: a stands only under parents[1], so
    // c follows.
    EXPECT_EQ(c, a->GetNextPeer(&partPin, parents[0]));
    EXPECT_EQ(b, a->GetPrevPeer(&partPin));
    EXPECT_EQ(b, a->GetNextPeer(&shared, parents[0]));
    EXPECT_EQ(c, a->GetNextPeer(&shared, parents[1]));
    EXPECT_EQ(b, a->GetNextPeer(&shared)) << "the first parent's";
}

TEST_F(Relations, KeepTheirOrderInLongListsWhateverIsRemoved)
{
    constexpr int count = 20'000;
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const struct {
        const char* where;
        std::function<std::size_t(std::size_t)> place;
    } ways[] = {
        {"front", [](std::size_t) { return 0; }},
        {"back", [](std::size_t left) { return left - 1; }},
        {"middle", [](std::size_t left) { return left / 2; }},
        {"anywhere", [&](std::size_t left) { return random() % left; }},
    };
    for (const auto& [where, place] : ways) {
        SCOPED_TRACE(where);
        iDBObject* const parent = AddPart();
        Objects children;
        for (int i = 0; i < count; ++i)
            children.push_back(AddPinTo(parent));
        // After each check one child is added, and the next round checks that it came last and
        // that the order survived further removals. The list is longer than left whenever place is
        // called, so it is never empty there.
        for (int left : {count - 7, count / 2, 300, 20, 3, 1, 0}) {
            while (int(children.size()) > left) {
                const auto removed = children.begin() + std::ptrdiff_t(place(children.size()));
                ASSERT_EQ(1, parent->Exclude(&partPin, *removed));
                children.erase(removed);
            }
            ExpectChildren(parent, children);
            children.push_back(AddPinTo(parent));
        }
    }
}

// Each step would take as long as the list is, if the children were numbered anew.
TEST_F(Relations, LetALoopOverThePositionsRemoveChildren)
{
    iDBObject* const parent = AddPart();
    Objects kept;
    for (int i = 0; i < 100'000; ++i)
        if (iDBObject* child = AddPinTo(parent); i % 3 == 0)
            kept.push_back(child);

    // When a child is deleted the next one slides into its position, so i moves on only past a
    // child that is kept. Child 0 stays, children 1 and 2 are both deleted at position 1, then
    // child 3 stands there and stays.
    for (std::int64_t i = 0, count = 0; i < parent->GetCount(&partPin); ++count)
        if (count % 3 == 0)
            ++i;
        else
            parent->GetChild(&partPin, i)->Delete();
    ExpectChildren(parent, kept);

    // Going from the back leaves the lower positions unchanged, so every second child can be
    // removed by its number.
    for (std::int64_t i = parent->GetCount(&partPin) - 1; i >= 0; i -= 2) {
        parent->Exclude(&partPin, parent->GetChild(&partPin, i));
        kept.erase(kept.begin() + i);
    }
    ExpectChildren(parent, kept);
}

TEST_F(Relations, CanBeAsDeepAsTheDesignIsLarge)
{
    const DBUID below = Relation("Part\nBelow", {.parentType = &part, .owned = true});
    constexpr int depth = 300'000;
    // Top down, the parent has ever more ancestors; bottom up, the child brings an ever larger
    // tree with it. Code that called itself once per level would need 300,000 nested calls here.
    for (const bool topDown : {true, false}) {
        iDBObject* const first = AddPart();
        iDBObject* last = first;
        for (int i = 1; i < depth; ++i) {
            iDBObject* const next = AddPart();
            ASSERT_EQ(1, topDown ? last->Include(&below, next) : next->Include(&below, last));
            last = next;
        }
        iDBObject* const top = topDown ? first : last;
        iDBObject* const bottom = topDown ? last : first;
        EXPECT_GT(0, bottom->Include(&below, top)) << "nothing stands below itself";
        EXPECT_EQ(depth, design->GetCount(&part));
        // The relation owns its children, so the whole chain must go with its top.
        top->Delete();
        EXPECT_EQ(0, design->GetCount(&part));
    }
}

TEST_F(Relations, GiveWayToTheOrderOfAClient)
{
    const DBUID below = Relation("Part\nBelow", {.parentType = &part});
    for (const Author author : {Author::Host, Author::Document, Author::Client})
        for (const bool hasTop : {true, false}) {
            iDBObject *const top = AddPart(), *const a = AddPart(), *const b = AddPart(), *const c = AddPart();
            if (hasTop)
                top->Include(&below, a);
            a->Include(&below, b);
            b->Include(&below, c);

            const Authorship present(author);
            // Even a client cannot put a part below itself.
            EXPECT_EQ(-1, a->Include(&below, a));
            const bool isClient = author == Author::Client;
            // This would close a ring, since c stands below a. Host and document are refused and
            // the chain stays as it was. For a client, b first takes the place of a below top, or
            // becomes a root without top, and then a goes below c: top, b, c, a.
            EXPECT_EQ(isClient ? 1 : -1, c->Include(&below, a));
            EXPECT_EQ(isClient ? c : hasTop ? top : nullptr, a->GetParent(&below));
            EXPECT_EQ(isClient && !hasTop ? nullptr : isClient ? top : a, b->GetParent(&below));
            EXPECT_EQ(b, c->GetParent(&below));
        }
}

TEST_F(Relations, LetManyParentsShareOneChild)
{
    const DBUID shared = Relation("Part\nShared", {.parentType = &part, .shared = true});
    iDBObject* const child = AddPin();
    Objects parents;
    // Each parent also gets a pin of its own behind the shared child, which later shows that the
    // child's next peer is found for the right parent.
    for (int i = 0; i < 10'000; ++i) {
        parents.push_back(AddPart());
        ASSERT_EQ(1, parents.back()->Include(&shared, child));
        ASSERT_EQ(1, parents.back()->Include(&shared, AddPin()));
    }
    EXPECT_EQ(parents.front(), child->GetParent(&shared));
    // The relation does not own the child, so it outlives half its parents, and the first one left
    // becomes its parent.
    for (std::size_t i = 0; i < parents.size(); i += 2)
        parents[i]->Delete();
    EXPECT_EQ(parents[1], child->GetParent(&shared));
    for (std::size_t i = 1; i < parents.size(); i += 2)
        ASSERT_EQ(parents[i]->GetChild(&shared, 1), child->GetNextPeer(&shared, parents[i]));
    // Deleting the child must take it out of all 5000 remaining parents, each of which keeps its
    // own pin.
    child->Delete();
    for (std::size_t i = 1; i < parents.size(); i += 2)
        ASSERT_EQ(1, parents[i]->GetCount(&shared));
}

} // namespace qor_ns::SDBAIF
