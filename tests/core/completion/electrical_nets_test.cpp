/*
 * Checks how completion forms electrical nets and differential pairs from constraints, and that it
 * leaves alone what a user has formed. Constraint nets name their members, which are matched by
 * name to the physical nets of the board; pairs take over the nets of a constraint pair with their
 * positions. Results are read back by walking nets and pairs, and a further load must not change
 * them.
 */
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/ElecNetDiffPair.h"
#include "schema/constraints/CsoDiffPair.h"
#include "schema/constraints/CsoElecNet.h"
#include "schema/constraints/CsoPhyNet.h"
#include "tests/core/completion/completion.h"

#include <functional>

TEST_F(Completion, BuildsElectricalNetsAndPairsFromTheConstraints)
{
    const auto constrain = [&](DVQ_CsoDiffPair pair, const char* name, const Texts& members) {
        auto net = Make<DVQ_CsoElecNet>(name);
        pair.IncludeCsoElecNet(net);
        for (const std::string& member : members) {
            auto physical = Make<DVQ_CsoPhyNet>(member.c_str());
            net.IncludeCsoPhyNet(physical);
        }
    };
    // X belongs only to a constraint net without a name, and the last net has no name itself.
    // Neither may turn up in an electrical net.
    for (const char* name : {"P1", "P2", "N1", "X", ""})
        Make<DVQ_BeoNet>(name);
    auto byHost = Make<DVQ_BeoNet>("by the host");
    // An electrical net that is there before completion. It must be used for the constraint of the
    // same name and keep the net it has.
    Make<DVQ_ElecNet>("N").IncludeBeoNet(byHost);

    const auto pair = Make<DVQ_CsoDiffPair>("USB");
    constrain(pair, "", {"X"});
    // Only two of the four members exist by name. The empty one must not match the net without a
    // name.
    constrain(pair, "P", {"P2", "missing", "", "P1"});
    constrain(pair, "N", {"N1"});
    // The pair has no name, so no pair comes of it, but its net is still made, without members.
    constrain(Make<DVQ_CsoDiffPair>(), "Lone", {});

    for (int load = 1; load <= 2; ++load) {
        design.OnEndLoad();
        Texts found;
        for (DVQ_ElecNet electrical; electrical.GetNext(&design);) {
            found.push_back(electrical.GetName() + ":");
            for (DVQ_BeoNet net; electrical.GetNextBeoNet(&net);)
                found.back() += " " + net.GetName();
        }
        // N comes first because it existed before. The nets of P are in the order of the
        // constraint, P2 before P1, not in that of their creation.
        EXPECT_EQ((Texts{"N: by the host N1", "P: P2 P1", "Lone:"}), found);

        EXPECT_EQ(Texts{"USB"}, Names<DVQ_ElecNetDiffPair>());
        DVQ_ElecNetDiffPair built;
        built.GetFirst(&design);
        found.clear();
        // The number of nets found so far is the next position, so the walk ends at the first
        // position that is empty.
        for (DVQ_ElecNet net; built.GetChildNet(&net, found.size());)
            found.push_back(net.GetName());
        // P is at 0 although N is the older net, and the constraint net without a name has used up
        // no position.
        EXPECT_EQ((Texts{"P", "N"}), found);
    }
}

TEST_F(Completion, LeavesTheNetsOfAPairAtTheirPositions)
{
    const struct {
        // The same nets in another order change nothing. New takes position 0 when P leaves, but
        // goes to position 2 when both others stay. If no held net is constrained any more, the
        // constraint's order applies.
        Texts held, constrained, expected;
    } cases[] = {{{"P", "N"}, {"N", "P"}, {"P", "N"}},
                 {{"P", "N"}, {"New", "N"}, {"New", "N"}},
                 {{"P", "N"}, {"New", "P", "N"}, {"P", "N", "New"}},
                 {{"Old"}, {"P", "N"}, {"P", "N"}}};
    for (const auto& [held, constrained, expected] : cases) {
        design.Clear();
        auto pair = Make<DVQ_ElecNetDiffPair>("USB");
        for (const std::string& name : held) {
            auto net = Make<DVQ_ElecNet>(name.c_str());
            // The distance from the start of the vector is the position in the pair.
            pair.IncludeNet(net, std::uint64_t(&name - held.data()));
        }
        auto constraint = Make<DVQ_CsoDiffPair>("USB");
        for (const std::string& name : constrained) {
            auto net = Make<DVQ_CsoElecNet>(name.c_str());
            constraint.IncludeCsoElecNet(net);
        }
        design.OnEndLoad();
        Texts found;
        for (DVQ_ElecNet net; pair.GetChildNet(&net, found.size());)
            found.push_back(net.GetName());
        EXPECT_EQ(expected, found);
    }
}

TEST_F(Completion, LeavesSignalsAndPairsAsUsersHaveFormedThem)
{
    using namespace client;
    const auto find = [&]<class T>(T object, const char* name) {
        EXPECT_TRUE(object.GetByName(&design, name));
        return object;
    };
    const auto signal = [&](const char* name) { return find(DVQ_ElecNet(), name); };
    const auto pair = [&](const char* name) { return find(DVQ_ElecNetDiffPair(), name); };
    const auto swapNames = [&](auto first, auto second) {
        // A copy, since the first object's name is overwritten before the second one gets it.
        const qor_ns::SYS_String name = first.GetName();
        first.SetName(second.GetName());
        second.SetName(name);
    };
    // Covers swapped names on all levels, renames, a net moved to another signal, and pairs that
    // lose, change or are deleted. Each edit starts from a fresh design.
    const std::function<void()> edits[] = {
        [&] { swapNames(signal("A"), signal("B")); },
        [&] { swapNames(pair("AB"), pair("CD")); },
        [&] { swapNames(find(DVQ_BeoNet(), "A"), find(DVQ_BeoNet(), "B")); },
        [&] { swapNames(find(DVQ_CsoElecNet(), "A"), find(DVQ_CsoElecNet(), "B")); },
        [&] { signal("C").SetName("Clock"); },
        [&] { find(DVQ_CsoPhyNet(), "C").SetName("A"); },
        [&] {
            auto net = find(DVQ_BeoNet(), "B");
            signal("A").IncludeBeoNet(net);
            signal("B").Delete();
        },
        [&] { pair("AB").ExcludeNet(0); },
        [&] {
            auto other = signal("C");
            // Puts C at the position that B holds in this pair, while C is also a member of CD.
            pair("AB").IncludeNet(other, 1);
        },
        [&] { pair("CD").Delete(); },
    };
    const auto described = [&] {
        std::string text;
        for (DVQ_ElecNet each; each.GetNext(&design);) {
            text += each.GetName() + "(";
            for (DVQ_BeoNet net; each.GetNextBeoNet(&net);)
                text += net.GetName() + " ";
            text += ") ";
        }
        for (DVQ_ElecNetDiffPair each; each.GetNext(&design);) {
            text += each.GetName() + ":";
            for (DVQ_ElecNet net; each.GetNextNet(&net);)
                text += " " + net.GetName();
            text += "; ";
        }
        return text;
    };
    const auto send = [&] {
        for (const char* name : {"A", "B", "C", "D"}) {
            design.Receive({Uid<DVQ_BeoNet>(*name), {Name(name)}});
            // Refers to a parent that is sent only afterwards, so the links can't be complete
            // before the load ends.
            design.Receive({Uid<DVQ_CsoPhyNet>(*name), {Name(name), Parent(Uid<DVQ_CsoElecNet>(*name))}});
            // The comparison gives the id of the pair: 1 for A and B, which is AB, and 0 for C and
            // D, which is CD.
            design.Receive({Uid<DVQ_CsoElecNet>(*name), {Name(name), Parent(Uid<DVQ_CsoDiffPair>(*name < 'C'))}});
        }
        design.Receive({Uid<DVQ_CsoDiffPair>(1), {Name("AB")}});
        design.Receive({Uid<DVQ_CsoDiffPair>(0), {Name("CD")}});
        design.OnEndLoad();
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        design.Clear();
        send();
        // Makes sure that each edit starts from the same state, without which the comparison below
        // would prove little.
        EXPECT_EQ("A(A ) B(B ) C(C ) D(D ) AB: A B; CD: C D; ", described());
        {
            const qor_ns::SDBAIF::Authorship user(qor_ns::SDBAIF::Author::Host);
            edit();
        }
        // Taken after the edit but before the next load, so it is the user's state itself that
        // completion has to preserve, even where it contradicts the constraints.
        const std::string decided = described();
        design.OnEndLoad();
        EXPECT_EQ(decided, described());
    }
}
