// Receives a small verification run through the exchange callbacks, lets a tool inside the host add to it, and prints
// the rule tree with the findings. docs/verification.md tells the texts, and how such a tool is written.

#include "core/exchange_database.h"
#include "platform/database/author.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/GoHazardType.h"
#include "schema/verification/RuleParam.h"

#include <iostream>
#include <string>
#include <tuple>

using namespace qor_ns;

namespace {

// The exchange knows types and attributes by numbers, which stand in the tables of the types.
const std::int16_t Category = DVQ_GoHazardType::Facts.code, Violation = DVQ_GoHazardData::Facts.code,
                   Rule = DVQ_GoHazardRule::Facts.code;
// Begin sends this one code for objects of each type here, so Name must have the same code in all
// their tables.
const std::int16_t Name = DVQ_GoHazardRule::Facts.CodeOf("Name"), Enabled = DVQ_GoHazardRule::Facts.CodeOf("Enabled"),
                   CategoryText = DVQ_GoHazardType::Facts.CodeOf("HazardDefaultFormatString"),
                   ViolationText = DVQ_GoHazardData::Facts.CodeOf("HazardFormatString"),
                   RuleText = DVQ_GoHazardRule::Facts.CodeOf("RuleParameters");

// Leaves the object open: attributes and relations that follow belong to it until the caller sends
// OnEndObjectUpdate.
void Begin(DVQ_InputInterface& to, DVQ_UID uid, const char* name)
{
    to.OnAddObject(uid);
    to.OnSetAttributeString(Name, name);
}

// Plays the client application that sends the board, which comes before what is said of it.
void SendBoard(DVQ_InputInterface& to)
{
    // Component, net and pin of a row share a number, and the type in the UID tells them apart.
    // The findings name these objects in their texts, as U1.VCC for the pin of the first row.
    for (const auto& [id, component, pin, net] : {std::tuple(1, "U1", "VCC", "RESET"), {2, "J1", "2", "+5V"}}) {
        const DVQ_UID owner(id, DVQ_BeoComponent::Facts.code), wire(id, DVQ_BeoNet::Facts.code);
        Begin(to, owner, component);
        to.OnEndObjectUpdate();
        Begin(to, wire, net);
        to.OnEndObjectUpdate();
        Begin(to, {id, DVQ_BeoPin::Facts.code}, pin);
        to.OnAddParentRelation(owner);
        to.OnAddParentRelation(wire);
        to.OnEndObjectUpdate();
    }
}

// Plays the client application that verifies it.
void SendRun(DVQ_InputInterface& to)
{
    const DVQ_UID all(1, Rule), spacing(2, Rule), signals(3, Rule);
    Begin(to, all, "All rules");
    to.OnEndObjectUpdate();
    for (const auto& [uid, name] : {std::pair{spacing, "Spacing"}, {signals, "Signals"}}) {
        Begin(to, uid, name);
        to.OnAddParentRelation(all);
        to.OnEndObjectUpdate();
    }

    const struct {
        DVQ_UID group;
        const char* name;
        EGeEnabled enabled;
        const char* text;
    } rules[] = {
        {spacing, "Clearance", EGeEnabled::EnabledOn,
         "<Rule><R><Status value='2'/><Parameters><Gap><Value value='0.15 mm'/></Gap></Parameters></R></Rule>"},
        {spacing, "Edge distance", EGeEnabled::EnabledOn,
         "<Rule><R><Status value='2'/><Parameters><Gap><Value value='0.5 mm'/></Gap></Parameters></R></Rule>"},
        {signals, "Stub length", EGeEnabled::EnabledOff, "<Rule><R><Status value='0'/></R></Rule>"},
    };
    // The rules get 11, 12 and 13, clear of the 1 to 3 used above for the same type.
    for (std::int64_t id = 10; const auto& rule : rules) {
        Begin(to, {++id, Rule}, rule.name);
        to.OnSetAttributeLong(Enabled, int(rule.enabled));
        to.OnSetAttributeString(RuleText, rule.text);
        to.OnAddParentRelation(rule.group);
        to.OnEndObjectUpdate();
    }

    const DVQ_UID tooClose(1, Category);
    Begin(to, tooClose, "Too close");
    to.OnSetAttributeString(CategoryText, "<Columns><Net value='5'/><Pin value='7'/><Distance value='0'/></Columns>");
    to.OnEndObjectUpdate();

    // A finding has the same UID in each run, so that it keeps what reviewers say of it.
    const std::pair<std::int64_t, const char*> findings[] = {
        {340'217, "<V><RuleName value='Clearance'/><Severity value='Error'/>"
                  "<Description value='RESET comes too close to a pin'/>"
                  "<Net value='RESET'/><Pin value='U1.VCC'/><Distance value='0.08 mm'/></V>"},
        {118'904, "<V><RuleName value='Clearance'/><Severity value='Warning'/>"
                  "<Description value='+5V comes too close to a pin'/>"
                  "<Net value='+5V'/><Pin value='J1.2'/><Distance value='0.14 mm'/></V>"},
    };
    for (const auto& [id, text] : findings) {
        // The name is built in a temporary string, whose characters last until Begin returns.
        Begin(to, {id, Violation}, ("Finding " + std::to_string(id)).c_str());
        to.OnAddParentRelation(tooClose); // before the text
        to.OnSetAttributeString(ViolationText, text);
        to.OnEndObjectUpdate();
    }
}

// A tool inside the host, which finds one thing in each run.
void CheckEdge(DVQ_Database& design, DVQ_GoHazardRule& rule)
{
    // As a named local it lasts until the function returns, so it spans the creation, the setters
    // and the link to the rule. An unnamed temporary would end with this line.
    const qor_ns::SDBAIF::Authorship tool(qor_ns::SDBAIF::Author::Client);
    DVQ_GoHazardData finding;
    // A design that already holds the finding keeps it as it is. Without this test a second run
    // would create the finding again.
    if (finding.GetByUID(520'318, &design))
        return;
    finding.Create(&design);
    finding.SetName("Finding 520318");
    // The lookup above goes by this UID in the next run, so the two numbers must agree.
    finding.SetUID(520'318);
    finding.SetDescription("J1 comes too close to the edge");
    finding.SetSeverity(EErrorSeverityType::Warning);
    // Print reaches findings through their rules, so without this the finding would not be
    // printed.
    rule.IncludeGoHazardData(finding);
}

void Print(const DVQ_GoHazardData& finding, const std::string& indent)
{
    std::cout << indent << finding.GetName() << ", " << EErrorSeverityTypeStrings[int(finding.GetSeverity())] << ": "
              << finding.GetDescription() << '\n';
    for (DVQ_GoAttribute attribute; finding.GetNextGoAttribute(&attribute);) {
        std::cout << indent << "  " << attribute.GetName() << ": " << attribute.GetValue();
        // An attribute may refer to an object of the design, and the handle is read just when the
        // call says so.
        if (SYSDB::External::cHandle object; attribute.GetReferenceHandle(object))
            std::cout << " (a " << object.GetTypeId()->key << " of the design)";
        std::cout << '\n';
    }
}

// Prints the rule, its parameters and its findings, then calls itself for each child with two more
// spaces of indent.
void Print(const DVQ_GoHazardRule& rule, const std::string& indent = "")
{
    // Both tables are indexed by the number of the value, so their order must be that of the
    // values: 0 to 2 for the state, and 0 to 3 for the status.
    const char* const states[] = {"off", "on", "partly on"};
    const char* const statuses[] = {"not checked", "clean", "violated", "mixed"};
    std::cout << indent << rule.GetName() << " (" << states[int(rule.GetEnabled())] << ", "
              << statuses[rule.GetStatus()] << ")\n";
    // The walk starts from an empty handle, and each call moves it on from where it stands, so the
    // body must not assign to it.
    for (DVQ_RuleParam parameter; rule.GetNextRuleParam(&parameter);)
        std::cout << indent << "  " << parameter.GetParamName() << " = " << parameter.GetValue() << '\n';
    for (DVQ_GoHazardData finding; rule.GetNextGoHazardData(&finding);)
        Print(finding, indent + "  ");
    for (DVQ_GoHazardRule child; rule.GetNextChildRule(&child);)
        Print(child, indent + "  ");
}

} // namespace

int main()
{
    DVQ_Database design(SDBAIF::CreateDatabase().get());
    design.OnStartLoad();
    SendBoard(design);
    SendRun(design);
    design.OnEndLoad();

    DVQ_GoHazardRule edgeDistance;
    edgeDistance.GetByName(&design, "Edge distance");
    CheckEdge(design, edgeDistance);
    // The tool has changed the design since the first OnEndLoad, so loading is ended once more
    // before anything is printed.
    design.OnEndLoad();

    // Starts at the roots, since Print descends by itself. Otherwise Spacing would appear a second
    // time, besides its place under All rules.
    for (DVQ_GoHazardRule rule; rule.GetNext(&design);)
        if (rule.IsRoot())
            Print(rule);
}
