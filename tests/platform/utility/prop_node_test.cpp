/*
 * Checks how nodes join a parent, move among its children and leave it again. ChildNames lists the
 * children in their current order. The nodes are local variables, not heap objects, so parent and
 * child may end in either order, and whichever goes first has to undo the link.
 */
#include "platform/utility/prop_node.h"

#include <gtest/gtest.h>
#include <optional>

using namespace qor_ns;

namespace {

std::vector<SYS_String> ChildNames(const SCC_PropNode& node)
{
    std::vector<SYS_String> names;
    for (const SCC_PropNode* child : node.GetChildren())
        names.push_back(child->GetName());
    return names;
}

TEST(PropNode, ListsItsChildrenInTheOrderInWhichTheyCame)
{
    SCC_PropNodeStatic root("");
    SCC_PropNodeStatic first("First", &root);
    SCC_PropNodeStatic second("Second", &root);
    SCC_PropNodeStatic third("Third", &root);
    EXPECT_EQ(&root, second.GetParent());
    EXPECT_EQ((std::vector<SYS_String>{"First", "Second", "Third"}), ChildNames(root));

    // Setting the same parent again moves the node: true puts Second last, then false puts Third
    // first, which gives Third, First, Second.
    second.SetParent(&root, true);
    third.SetParent(&root, false);
    EXPECT_EQ((std::vector<SYS_String>{"Third", "First", "Second"}), ChildNames(root));
    first.SetParent(nullptr, true);
    EXPECT_EQ((std::vector<SYS_String>{"Third", "Second"}), ChildNames(root));
    EXPECT_EQ(nullptr, first.GetParent());
}

TEST(PropNode, MayGoBeforeOrAfterItsParent)
{
    // An optional lets a node end in the midst of the test.
    std::optional<SCC_PropNodeStatic> root(std::in_place, "");
    std::optional<SCC_PropNodeStatic> early(std::in_place, "Early", &*root);
    SCC_PropNodeStatic late("Late", &*root);
    early.reset();
    EXPECT_EQ((std::vector<SYS_String>{"Late"}), ChildNames(*root));
    root.reset();
    EXPECT_EQ(nullptr, late.GetParent());
}

TEST(PropNode, OfStaticStorageIsNotDeletedByAnyRelease)
{
    SCC_PropNodeStatic node("Name");
    // Clearing the only reference would delete a node from the heap; for this local one that would
    // be an invalid delete.
    SCC_SharedPointer<SCC_PropNode> reference = &node;
    reference = nullptr;
    EXPECT_EQ("Name", node.GetName());
}

} // namespace
