/*
 * Marks a fresh entry as applied to each type in turn and compares the names of the properties
 * that then read 5 with a table of twelve expected flags.
 */
#include "schema/general/AttributeName.h"
#include "tests/schema/client.h"

TEST(AttributeName, HasAFlagForTwelveTypes)
{
    const std::map<std::string, std::string> flags = {
        {"BeoComponent", "Comp"},     {"ElecNet", "ElecNet"},
        {"BeoNet", "PhysNet"},        {"BeoLayer", "Layer"},
        {"GoHazardData", "Error"},    {"EnclosureModel", "EnclosureModel"},
        {"BeoNetClass", "NetClass"},  {"ElecNetDiffPair", "ElecNetDiffPair"},
        {"ObjectList", "ObjectList"}, {"BeoPin", "Pin"},
        {"PinPair", "PinPair"},       {"GoHazardRule", "Rule"},
    };
    client::Design design;
    for (const sdb::TypeFacts* type : sdb::AllTypes) {
        DVQ_AttributeName entry;
        entry.Create(&design);
        entry.SetAppliedTo(type->id->id, 5);
        std::string set;
        for (const sdb::PropertyFacts& property : entry.Facts.properties)
            if (entry.GetValue(property) == sdb::Value(5))
                set += property.name;
        // A type outside the table must set no flag, so the text is empty for it. BeoPin gives
        // ApplicableToPin, and a second flag would lengthen the text.
        EXPECT_EQ(flags.contains(type->name) ? "ApplicableTo" + flags.at(type->name) : "", set) << type->name;
    }
}
