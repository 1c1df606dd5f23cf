/*
 * Measures how the cost of receiving verification findings grows with their number. A run sends
 * the rules with their categories first, then the findings, each preceded by the drawings and
 * references it takes as children. The run is measured with 100,000 and with 200,000 findings, and
 * the times are printed against each other. A small run is then read back through the schema
 * classes, before anything is printed, to make sure that the findings really arrived with their
 * parts.
 */
#include "benchmarks/findings.h"

#include "benchmarks/measure.h"
#include "core/exchange_database.h"
#include "schema/board/BeoNet.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"

#include <iostream>
#include <memory>
#include <random>
#include <stdexcept>

using qor_ns::FormattedString;

namespace {

constexpr int Rules = 1000;
constexpr int RulesPerGroup = 20;
constexpr int Findings = 100'000;

constexpr std::int16_t Category = 2, Violation = 3, Reference = 18, Drawing = 23, Rule = 25;
constexpr std::int16_t Target = 6, Color = 17, Name = 53, Position = 67, Definitions = 114, Text = 115,
                       Measurement = 116, Parameters = 136;

// Each has a category of its own, and stands below one of the first ones.
void SendRules(DVQ_InputInterface& to)
{
    for (int rule = 0; rule < Rules; ++rule) {
        to.OnAddObject({rule, Rule});
        to.OnSetAttributeString(Name, FormattedString("Rule %d", rule).c_str());
        to.OnSetAttributeString(Parameters, "<Rule><R><Status value='1'/><Rank value='2'/><Parameters><Clearance>"
                                            "<Value value='0.15'/><ValueType value='Float'/></Clearance>"
                                            "</Parameters></R></Rule>");
        // Rule 0 is the root. Rules 1 to 20 stand below it, 21 to 40 below rule 1, and rule 999
        // below rule 49. A parent has a lower number and so has always been sent before.
        if (rule)
            to.OnAddParentRelation({(rule - 1) / RulesPerGroup, Rule});
        to.OnEndObjectUpdate();

        // The category has the number of its rule. The type keeps the two apart.
        to.OnAddObject({rule, Category});
        to.OnSetAttributeString(Name, FormattedString("Category %d", rule).c_str());
        // The last column carries the number of the rule, so no two categories have the same
        // definitions. The findings of the rule use the same name in their text.
        to.OnSetAttributeString(Definitions, FormattedString("<Columns><Signal value='4'/><Net value='5'/>"
                                                             "<Component value='6'/><Pin value='7'/><Layer value='9'/>"
                                                             "<Required value='1'/><Actual%d value='1'/></Columns>",
                                                             rule)
                                                 .c_str());
        to.OnAddParentRelation({rule, Rule});
        to.OnEndObjectUpdate();
    }
}

// Takes the geometry by value, because the receiver is handed a pointer through which it may
// change it.
void SendDrawing(DVQ_InputInterface& to, std::int64_t uid, DVQ_Geometry geometry)
{
    to.OnAddObject({uid, Drawing});
    to.OnSetAttributeLong(Color, 0xFF);
    to.OnAddGeometry(&geometry);
    to.OnEndObjectUpdate();
}

void SendReference(DVQ_InputInterface& to, std::int64_t uid, DVQ_UID target)
{
    to.OnAddObject({uid, Reference});
    to.OnSetAttributeUID(Target, target);
    to.OnEndObjectUpdate();
}

// Each has eight attributes, two drawings and two references. The objects that they name grow with their number.
void SendFindings(DVQ_InputInterface& to, int count)
{
    // The fixed seed starts the same sequence for every run.
    std::mt19937 random(1);
    // The limit must not be zero. With the limits of count / 4 and count / 8 used below, a run
    // needs at least eight findings.
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int finding = 0; finding < count; ++finding) {
        // Spreads the findings evenly and in order: of 100,000, finding 12,345 belongs to rule
        // 123. The product is taken in 64 bits, since an int would overflow beyond 2,147,483
        // findings.
        const int rule = int(std::int64_t(finding) * Rules / count);
        const int net = below(count / 4), component = below(count / 8), pin = below(8), layer = 1 + below(8);
        const DVQ_Point at(below(400'000'000), below(300'000'000));

        // Every finding uses the numbers -1 and -2 again for its parts. They must be sent before
        // the finding that takes them, and before the next one reuses the numbers.
        SendDrawing(to, -1, DVQ_Geometry().SetLayer(layer).Add(DVQ_Polyline::Circle(at, 500'000)));
        SendDrawing(
            to, -2,
            DVQ_Geometry().SetLayer(layer).SetWidth(100'000).Add(DVQ_Polyline::Line({at, {at.x + 120'000, at.y}})));
        // The finding concerns a net and its neighbour. This run sends no nets, so the references
        // name objects that the design does not hold.
        SendReference(to, -1, {net, SDB_BeoNet::Facts.code});
        SendReference(to, -2, {net + 1, SDB_BeoNet::Facts.code});

        to.OnAddObject({finding, Violation});
        to.OnSetAttributeString(Name, FormattedString("Finding %d", finding).c_str());
        to.OnAddParentRelation({rule, Category});
        to.OnSetAttributePoint(Position, at);
        // As long as the line drawn above.
        to.OnSetAttributeDMeasure(Measurement, 120'000);
        // Nets form pairs under one signal: both net 6 and net 7 give S3 with N6 and N7. The
        // actual value runs from 0.100 to 0.149 mm, always below the required 0.15 mm. The varying
        // numbers make the texts differ from finding to finding.
        to.OnSetAttributeString(
            Text, FormattedString("<Violation><Description value='The net N%d comes too close to U%d.%d'/>"
                                  "<Severity value='Warning'/><Rank value='0.75'/><RuleName value='Rule %d'/>"
                                  "<Signal value='S%d'><Nets><N%d/><N%d/></Nets></Signal><Net value='N%d' uid='%d'/>"
                                  "<Component value='U%d' uid='%d'/><Pin value='U%d.%d'/><Layer value='L%d'/>"
                                  "<Required value='0.15 mm'/><Actual%d value='0.%d mm'/></Violation>",
                                  net, component, pin, rule, net / 2, net & ~1, net | 1, net, net, component, component,
                                  component, pin, layer, rule, 100 + below(50))
                      .c_str());
        // Drawings and references share their numbers, so the type has to tell them apart.
        for (const std::int16_t type : {Drawing, Reference})
            for (const std::int64_t uid : {-1, -2})
                to.OnAddStrongChildRelation({uid, type});
        to.OnEndObjectUpdate();
    }
}

// The load is not ended, so the cost is that of receiving alone.
std::unique_ptr<DVQ_Database> Receive(int findings)
{
    auto design = std::make_unique<DVQ_Database>(qor_ns::SDBAIF::CreateDatabase().get());
    design->OnStartLoad();
    SendRules(*design);
    SendFindings(*design, findings);
    return design;
}

// Two findings for each rule are enough here. A finding is sent below a category, and the category
// below a rule, so reaching the rule proves both links.
void CheckThatAllIsImported()
{
    const auto design = Receive(2 * Rules);
    for (DVQ_GoHazardData finding; finding.GetNext(design.get());)
        if (DVQ_GoHazardRule rule; !finding.GetGoHazardRule(&rule) || finding.GetGoAttributeCount() != 8 ||
                                   finding.GetGoHazardDrawingCount() != 2 || finding.GetGoObjectReferenceCount() != 2)
            throw std::runtime_error("the findings are incomplete");
}

} // namespace

void CompareFindings()
{
    Costs once, twice;
    for (int round = 0; round < 5; ++round) {
        // Releasing the pointer leaves the design undestroyed, so that taking it down is not part
        // of the cost.
        once.Add(MeasureApart([] { Receive(Findings).release(); }));
        twice.Add(MeasureApart([] { Receive(2 * Findings).release(); }));
    }
    CheckThatAllIsImported();
    // Twice the findings should take about twice the time. A clearly higher ratio means that the
    // cost of one finding grows with their number.
    Print("findings.growth", "s", twice.time, once.time);
    std::cout << "findings.memory: " << Median(twice.memory) << " MB against " << Median(once.memory) << " MB\n";
}
