/*
 * Checks the facts of the types against tables written by hand: the defaults that an empty handle
 * gives, the order of records and nodes in the schema, and the lookup of a property's code by
 * name. The tables hold several names in one text, which Words splits, and the first two tests
 * build the expected collection from them and compare it as a whole with what they find. So an
 * entry too many fails just like a missing one.
 */
#include "core/exchange_database.h"
#include "platform/utility/prop_node.h"
#include "schema/board/BeoPin.h"
#include "schema/common/handle.h"

#include <gtest/gtest.h>
#include <iterator>
#include <map>
#include <memory>
#include <sstream>

using namespace qor_ns;
using namespace sdb;

namespace {

// Splits at white space; an empty text gives no words, which the tables use for a type without
// counts or relations.
std::vector<std::string> Words(const char* text)
{
    std::istringstream words(text);
    return {std::istream_iterator<std::string>(words), {}};
}

double Number(const Value& value)
{
    // Makes values of different kinds comparable: what converts to double is taken as it is, so
    // true gives 1, and otherwise a member called value is used. What has neither counts as 0 and
    // so never appears among the defaults found.
    return std::visit(
        [](const auto& known) -> double {
            if constexpr (std::convertible_to<decltype(known), double>)
                return known;
            else if constexpr (requires { known.value; })
                return known.value;
            return 0;
        },
        value);
}

} // namespace

// Whatever isn't listed here is 0, false or empty until it is set.
TEST(Facts, KnowAllDefaults)
{
    // A row stands for each of its types combined with each of its properties: the first one, with
    // 2 types and 4 properties, makes 8 entries.
    struct {
        double value;
        const char* types;
        const char* properties;
    } const defaults[] = {
        {-1, "BeoPin BeoVia", "BdbotLayer BdtopLayer IndexInElecNet NodeIndex"},
        {-1, "BeoPin BeoVia", "BdbotDepth BdbotDiameter BdbotSetback BdtopDepth BdtopDiameter BdtopSetback"},
        {-1, "BeoVia", "StartLayer EndLayer"},
        {-1, "Path", "IndexInElecNet NodeIndex"},
        {-1, "BeoNet", "Color Id MaxTraceWidth"},
        {-1, "ElecNet", "Color ElecNetIndex"},
        {-1, "Sketch", "Color"},
        {-1, "Trace TransmissionLine", "ID NodeIndex"},
        {-1, "TransmissionLine", "RefLayerDown RefLayerUp RefDistDown RefDistLeft RefDistRight RefDistUp"},
        {-1, "BeoTestPoint", "Layer"},
        {-1, "BeoLayer", "LayerElectrical LossTangent"},
        {-1, "CsoLayer", "LossTan"},
        {-1, "FilterCondition", "Relation Index"},
        {-1, "GoAttribute", "ValueType"},
        {-1, "BeoPadInstance", "PadParent"},
        {-1, "BeoComponent", "AssignModelBy"},
        {1, "BeoComponent", "Placed"},
        {2, "BeoComponent", "ComponentType"},
        {6, "BeoComponent", "PackageGroup"},
        {2, "BeoLayer", "PlaneType"},
        {1, "CompPinModel", "ClkDiv"},
        {1, "GoHazardRule", "Rank Applied Executable"},
        {2, "GoHazardRule", "RulePriority"},
        {1, "GoHazardData", "Rank FromTheLastRun Subset"},
        {2, "GoHazardData ViolationID", "Severity"},
    };
    std::map<std::string, double> expected;
    for (const auto& [value, types, properties] : defaults)
        for (const std::string& type : Words(types))
            for (const std::string& property : Words(properties))
                expected[type + "." + property] = value;
    // Catches a pair listed twice, which would overwrite its first value in the map unnoticed.
    EXPECT_EQ(63, expected.size());

    std::map<std::string, double> found;
    for (const TypeFacts* type : AllTypes)
        for (const PropertyFacts& property : type->properties) {
            // The caller owns what makeHandle returns. No object is attached to the handle, so
            // GetValue gives the default.
            const std::unique_ptr<Handle> empty(type->makeHandle());
            // A 0 is false in the condition and stays out, while -1 gets in.
            if (const double value = Number(empty->GetValue(property)))
                found[std::string(type->name) + "." + property.name] = value;
        }
    EXPECT_EQ(expected, found);
}

// A few types of each family. The records end with the relations, the nodes with the counts.
TEST(Facts, HaveRecordsAndNodesInTheOrderOfTheSchema)
{
    struct {
        const char* type;
        const char* properties; // (Name) has no node
        const char* counts;     // Node=Record where the two differ
        const char* relations;
    } const cases[] = {
        {"GoObjectReference", "(Uid) Name Selected Highlighted", "", ""},
        {"CsoPhyNet",
         "SupplyVoltageProvided Name SupplyVoltage Pclass PowerNet MaxVoltageDrop MaxCurrentDensity MaxViaCurrent "
         "Selected Highlighted",
         "CsoConstraintCount CsoFromToCount CsoPinCount CsoPinSetCount", "CsoConstraint CsoFromTo CsoPin CsoPinSet"},
        {"TransmissionLine",
         "(End) ID (NodeIndex) (RefLayerUp) (RefLayerDown) TLineType RefDistUp RefDistDown RefDistLeft RefDistRight "
         "Name Selected Highlighted",
         "CoupledCfgCount CrossSectionCount", "CoupledCfg CrossSection"},
        {"CoNotify", "String Error Warining Message Selected Highlighted", "", ""},
        {"CoZoom", "String Selected Highlighted", "GoAreaCount", "GoArea"},
        {"CompPinModel",
         "Name DeviceWrapper Signal Analog PinType ClkPin SupplyPin ClkDiv Voltage Model RadClass SusClass Comment "
         "Selected Highlighted",
         "BeoPinCount", "BeoPin"},
        {"FeoText",
         "Name (Origin) LayerNumber FontHorizontalJustification FontVerticalJustification (Orientation) (Position) "
         "String FontName (Size) Selected Highlighted",
         "GoAttributeCount", "GoAttribute"},
        {"ViolationID", "Name Notes Status Severity SdvqClientId Selected Highlighted",
         "GoHazardDataCount=ViolationCount", "Violation"},
    };
    const DVQ_Database design(SDBAIF::CreateDatabase().get());
    for (const auto& [type, properties, counts, relations] : cases) {
        SCOPED_TRACE(type);
        std::vector<std::string> records = {type}, nodes;
        const SDBAIF::DBUID* typeId = nullptr;
        // The pointer itself later tells which part a word is from. Equal literals may share an
        // address, but the texts that are equal within a case are empty and have no words.
        for (const char* part : {properties, counts, relations})
            for (const std::string& word : Words(part)) {
                const bool isHidden = word.front() == '(';
                const std::string name = isHidden ? word.substr(1, word.size() - 2) : word;
                // For "(NodeIndex)" the parentheses go and no node is expected. For
                // "GoHazardDataCount=ViolationCount" the record takes the part after the sign and
                // the node the part before it. Without a sign, find gives npos, and npos + 1 is 0,
                // so the whole word is used.
                records.push_back(std::string(type) + "\n" + name.substr(name.find('=') + 1));
                if (!isHidden && part != relations)
                    nodes.push_back(name.substr(0, name.find('=')));
            }

        std::vector<std::string> foundRecords;
        // The array ends with a null pointer. The line break in the prefix keeps out types whose
        // names merely begin with this one.
        for (SDBAIF::DBUID* const* record = SDB_Database::s_DBUID; *record; ++record)
            if (const std::string key = (*record)->key; key == type || key.starts_with(std::string(type) + "\n")) {
                foundRecords.push_back(key);
                typeId = key == type ? *record : typeId;
            }
        EXPECT_EQ(records, foundRecords);

        std::vector<std::string> foundNodes;
        // The list also has a Type node, which the tables leave out.
        for (const SCC_PropNode* node : design.GetPropList(typeId)->GetChildren())
            if (node->GetName() != "Type")
                foundNodes.push_back(node->GetName());
        EXPECT_EQ(nodes, foundNodes);
    }
}

TEST(Facts, TellTheCodesOfPropertiesThatHaveOne)
{
    // A wrong name throws instead of giving a negative code, so a misspelling can't pass as a
    // property without one.
    EXPECT_EQ(67, DVQ_BeoPin::Facts.CodeOf("Position"));
    for (const char* property : {"Positon", "Selected"})
        EXPECT_THROW(DVQ_BeoPin::Facts.CodeOf(property), std::invalid_argument) << property;
}
