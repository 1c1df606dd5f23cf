// The samples of docs/verification.md, taken out of the page, do what it says.

#include "schema/analysis/ElecNet.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "tests/schema/verification/findings.h"
#include "tests/schema/verification/rules.h"

#include <fstream>
#include <iterator>

using namespace findings;
using rules::ParametersOf;

namespace {

// Gives the text between the fences below a heading, including its last line break. A page that
// can't be read counts as empty and so fails the test too.
std::string SampleOf(const std::string& heading)
{
    std::ifstream file(VERIFICATION_PAGE);
    const std::string page(std::istreambuf_iterator<char>(file), {});
    // The line breaks tie the match to a whole heading with its sample right below, so "A rule"
    // can't match a longer heading that begins alike.
    const std::string lead = "\n## " + heading + "\n\n```xml\n";
    const std::size_t found = page.find(lead);
    // The comma lets one statement report the failure and return an empty text, with which the
    // calling test goes on.
    if (found == page.npos)
        return ADD_FAILURE() << "no sample under " << heading, "";
    const std::size_t begin = found + lead.size();
    return page.substr(begin, page.find("```", begin) - begin);
}

std::string NetsOf(const Design& design, const char* name)
{
    DVQ_ElecNet electrical;
    electrical.GetByName(&design, name);
    std::string list;
    for (DVQ_BeoNet net; electrical.GetNextBeoNet(&net);)
        Append(list, net.GetName());
    return list;
}

} // namespace

TEST(DocumentedTexts, OfATemplate)
{
    Design design;
    // In {1, 26} the 1 is the id by which the object is fetched below, and 26 is the code of its
    // type.
    design.Receive({{1, 26}, {Text(135, SampleOf("A template"))}});
    EXPECT_EQ("Gap=0.2 Unit of length=mm!", ParametersOf(design.Get<DVQ_GoHazardRuleType>(1)));
}

TEST(DocumentedTexts, OfARule)
{
    Design design;
    design.Receive({{1, 25}, {Text(136, SampleOf("A rule"))}});
    const auto rule = design.Get<DVQ_GoHazardRule>(1);
    EXPECT_EQ(2, rule.GetStatus());
    EXPECT_EQ(0, rule.IsExecutable());
    EXPECT_EQ(2.5, rule.GetRank());
    EXPECT_EQ("Gap=0.15:Distance Skip 3V3=1:Boolean", ParametersOf(rule));
}

TEST(DocumentedTexts, OfAViolationAndItsCategory)
{
    Design design;
    // The rule comes first so that the violation's RuleName can find it. No message makes it a
    // parent, yet it counts one violation in the end.
    design.Receive({{1, 25}, {Name("Clearance")}});
    design.Receive({{1, 2}, {Text(114, SampleOf("A category of violations"))}});
    // The parent stands ahead of the text, which would otherwise only be stored.
    design.Receive({{1, 3}, {Parent({1, 2}), Text(115, SampleOf("A violation"))}});

    EXPECT_EQ("Signal=4 Pin=7 Layer=9 Distance=0", AttributesOf(design.Get<DVQ_GoHazardType>(1)));
    const auto violation = design.Get<DVQ_GoHazardData>(1);
    EXPECT_EQ("CLK comes too close to U1.7", violation.GetDescription());
    EXPECT_EQ(EErrorSeverityType::Warning, violation.GetSeverity());
    EXPECT_EQ(EErrorStatus::ToBeFixed, violation.GetStatus());
    EXPECT_EQ(0.75, violation.GetRank());
    EXPECT_EQ("RuleName=Clearance Signal=CLK>ElectricalNet:CLK Pin=U1.7>BeoPin:U1.7 Layer=Top>BeoLayer:Top "
              "Distance=0.12 mm",
              AttributesOf(violation));
    EXPECT_EQ(1, design.Get<DVQ_GoHazardRule>(1).GetGoHazardDataCount());
    EXPECT_EQ("CLK[0] CLK_IN", NetsOf(design, "CLK"));
    // The UID comes from the sample, so the page and this number must change together.
    EXPECT_EQ("U1.7", design.Get<DVQ_BeoPin>(4711).GetName());
}

TEST(DocumentedTexts, OfAResultAndItsCategory)
{
    Design design;
    design.Receive({{1, 27}, {Text(137, SampleOf("A category of results"))}});
    design.Receive({{1, 28}, {Parent({1, 27}), Text(138, SampleOf("A result"))}});

    EXPECT_EQ("Net=5 Driver=6 Delay=0", AttributesOf(design.Get<DVQ_GoResultType>(1)));
    // The category doesn't declare Victim, so it has no reference, but its item still makes the
    // electrical net RESET, whose nets are checked next.
    EXPECT_EQ("Net=CLK_IN>PhysicalNet:CLK_IN Driver=U1>BeoComponent:U1 Delay=1.4 ns Victim=RESET",
              AttributesOf(design.Get<DVQ_GoResultData>(1)));
    EXPECT_EQ("RESET_N", NetsOf(design, "RESET"));
    EXPECT_EQ("U1", design.Get<DVQ_BeoComponent>(12).GetName());
}
