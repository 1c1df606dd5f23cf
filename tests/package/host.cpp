// Makes a few components with pins and nets, saves them as a storage tree, loads the tree and prints it.

#include "platform/core/storage_tree.h"
#include "platform/database/object.h"

#include <iostream>

using namespace qor_ns::SDBAIF;
using qor_ns::SYS_String;
using qor_ns::SCL::cStorageTree;
using qor_ns::SCL::iStorageItem;
using qor_ns::SCL::tHandle;

namespace {

// The text of a member's id is the type, a line feed and the member. A relation is named after its
// parent type first, so "Net\nPin" leads from a net to its pins.
DBUID componentType{"Component"}, componentName{"Component\nName"};
DBUID netType{"Net"}, netName{"Net\nName"};
DBUID pinType{"Pin"}, pinName{"Pin\nName"};
DBUID componentPins{"Component\nPin"}, netPins{"Net\nPin"};

iDBObject* Create(iDatabase& database, const DBUID& type, const DBUID& nameProperty, const char* name)
{
    iDBObject* const object = database.Create(&type);
    object->SetProp(&nameProperty, name);
    return object;
}

// The ids are assigned first, because the relations and objects below are made with them. Each pin
// becomes a child in two relations, of its component and of its net.
void MakeBoard(iDatabase& database)
{
    for (DBUID* id : {&componentType, &componentName, &netType, &netName, &pinType, &pinName, &componentPins, &netPins})
        database.AssignID(id);
    database.DeclareRelation(&componentPins, {.parentType = &componentType});
    database.DeclareRelation(&netPins, {.parentType = &netType});

    iDBObject* const ground = Create(database, netType, netName, "GND");
    iDBObject* const power = Create(database, netType, netName, "3.3 V");
    for (const char* name : {"U1", "C1"}) {
        iDBObject* const component = Create(database, componentType, componentName, name);
        for (iDBObject* net : {power, ground}) {
            // Pin 1 goes to 3.3 V and pin 2 to GND, on U1 and C1 alike.
            iDBObject* const pin = Create(database, pinType, pinName, net == power ? "1" : "2");
            component->Include(&componentPins, pin);
            net->Include(&netPins, pin);
        }
    }
}

SYS_String Name(const iDBObject& object)
{
    SYS_String name;
    object.GetName(name);
    return name;
}

// Makes an item for each component and in it one for each pin. The net is reached from the pin
// through its parent in netPins, so each pin has to be in a net.
void Write(const iDatabase& database, iStorageItem& root)
{
    // The id of the type stands where a relation would, which walks the components of the whole
    // database.
    for (auto* component = database.GetChild(&componentType, 0); component;
         component = component->GetNextPeer(&componentType)) {
        iStorageItem* const item = root.GetChild(Name(*component).c_str(), true);
        for (auto* pin = component->GetChild(&componentPins, 0); pin; pin = pin->GetNextPeer(&componentPins))
            item->GetChild(Name(*pin).c_str(), true)->SetStringAttribute("net", Name(*pin->GetParent(&netPins)));
    }
}

// Each level indents by two more spaces and has its own cursor, so the recursion doesn't disturb
// the walk above it. U1 is printed as "U1", then "  1: 3.3 V" and "  2: GND" in the order of the
// tree.
void Print(iStorageItem& item, const std::string& indent = "")
{
    tHandle<void> cursor;
    iStorageItem* child = nullptr;
    while (item.GetNextChild(cursor, &child)) {
        std::cout << indent << child->GetName();
        if (child->HasAttribute("net"))
            std::cout << ": " << child->GetStringAttribute("net");
        std::cout << '\n';
        Print(*child, indent + "  ");
    }
}

} // namespace

int main()
{
    const auto database = CreateDatabase();
    MakeBoard(*database);

    cStorageTree saved;
    Write(*database, *saved.GetRoot());
    cStorageTree loaded;
    // A failed save skips the load. Only the loaded tree is printed, so the output shows what went
    // through the file.
    if (!saved.Save("board.xml") || !loaded.Load("board.xml")) {
        std::cerr << saved.GetError() << loaded.GetError() << '\n';
        return 1;
    }
    Print(*loaded.GetRoot());
}
