// Makes a small board in the design database and prints its nets with their pins.

#include "platform/database/object.h"

#include <iostream>

using namespace qor_ns::SDBAIF;
using qor_ns::SYS_String;

namespace {

DBUID componentType{"Component"}, componentName{"Component\nName"};
DBUID netType{"Net"}, netName{"Net\nName"};
DBUID pinType{"Pin"}, pinName{"Pin\nName"};
DBUID componentPins{"Component\nPin"}, netPins{"Net\nPin"};

constexpr struct {
    const char* component;
    const char* pin;
    const char* net;
} connections[] = {
    {"U1", "1", "VCC"},   {"U1", "2", "RESET"}, {"U1", "3", "GND"}, {"R1", "1", "VCC"},
    {"R1", "2", "RESET"}, {"C1", "1", "RESET"}, {"C1", "2", "GND"},
};

iDBObject& FindOrCreate(iDatabase& database, const DBUID& type, const DBUID& nameProperty, const char* name)
{
    if (iDBObject* const found = database.GetByName(&type, name))
        return *found;
    iDBObject& created = *database.Create(&type);
    created.SetProp(&nameProperty, name);
    return created;
}

SYS_String Name(const iDBObject& object)
{
    SYS_String name;
    object.GetName(name);
    return name;
}

} // namespace

int main()
{
    const auto database = CreateDatabase();
    for (DBUID* id : {&componentType, &componentName, &netType, &netName, &pinType, &pinName, &componentPins, &netPins})
        database->AssignID(id);
    database->DeclareRelation(&componentPins, {.parentType = &componentType});
    database->DeclareRelation(&netPins, {.parentType = &netType});

    for (const auto& [component, pin, net] : connections) {
        iDBObject& created = *database->Create(&pinType);
        created.SetProp(&pinName, pin);
        FindOrCreate(*database, componentType, componentName, component).Include(&componentPins, &created);
        FindOrCreate(*database, netType, netName, net).Include(&netPins, &created);
    }

    for (const iDBObject* net = database->GetChild(&netType, 0); net; net = net->GetNextPeer(&netType)) {
        std::cout << Name(*net) << ':';
        for (const iDBObject* pin = net->GetChild(&netPins, 0); pin; pin = pin->GetNextPeer(&netPins))
            std::cout << ' ' << Name(*pin->GetParent(&componentPins)) << '-' << Name(*pin);
        std::cout << '\n';
    }
}
