/*
 * Builds the planned board directly in the object database and offers two ways to read it: along
 * the relations, and by name. The constructor registers the identifiers, declares the two
 * relations, creates the objects and joins each pin to its component and its net. Walk and Find
 * then use the same file-wide identifiers. Both answer a sum of UIDs, which depends on every
 * object they reach and so can be compared with another implementation's.
 */
#include "benchmarks/database_board.h"

using namespace qor_ns::SDBAIF;

namespace {

// A kind of object together with the property that holds its name.
struct Type {
    DBUID id;
    DBUID name;
};

Type component{{"Component"}, {"Component\nName"}};
Type net{{"Net"}, {"Net\nName"}};
Type pin{{"Pin"}, {"Pin\nName"}};
DBUID componentPins{"Component\nPin"};
DBUID netPins{"Net\nPin"};

// The plan's UID is stored with the object, so that sums taken here can be compared with the plan.
iDBObject* Add(iDatabase& database, const Type& type, const BoardPlan::Object& planned)
{
    iDBObject* const object = database.Create(&type.id);
    object->SetUID(planned.uid);
    object->SetProp(&type.name, planned.name);
    return object;
}

} // namespace

DatabaseBoard::DatabaseBoard(const BoardPlan& plan) : m_database(CreateDatabase())
{
    // Comes before any other use of the identifiers, which are shared by all boards in the
    // program.
    for (DBUID* id : {&component.id, &component.name, &net.id, &net.name, &pin.id, &pin.name, &componentPins, &netPins})
        m_database->AssignID(id);
    m_database->DeclareRelation(&componentPins, {.parentType = &component.id});
    m_database->DeclareRelation(&netPins, {.parentType = &net.id});

    // Kept in the order of the plan, so that a place in the plan finds its object without a
    // lookup.
    std::vector<iDBObject*> components;
    for (const auto& planned : plan.components)
        components.push_back(Add(*m_database, component, planned));
    std::vector<iDBObject*> nets;
    for (const auto& planned : plan.nets)
        nets.push_back(Add(*m_database, net, planned));
    for (std::size_t i = 0; i < plan.pins.size(); ++i) {
        iDBObject* const object = Add(*m_database, pin, plan.pins[i]);
        components[plan.ComponentOf(i)]->Include(&componentPins, object);
        nets[plan.pinNets[i]]->Include(&netPins, object);
    }

    // The database may put off its indexes until the first lookup. They belong to the cost of building.
    for (const auto& [type, planned] :
         {std::pair{&component, plan.components[0]}, {&net, plan.nets[0]}, {&pin, plan.pins[0]}}) {
        // One lookup by name and one by UID for each type. The plan must therefore have at least
        // one pin.
        m_database->GetByName(&type->id, planned.name.c_str());
        m_database->GetByUID(&type->id, planned.uid);
    }
}

// Goes from net to pin to component and adds the component's UID once for each pin. Eight pins on
// one component with the UID 1 give 8. The parent is used unchecked, as the constructor gave every
// pin a component.
std::int64_t DatabaseBoard::Walk() const
{
    std::int64_t sum = 0;
    for (const iDBObject* n = m_database->GetChild(&net.id, 0); n; n = n->GetNextPeer(&net.id))
        for (const iDBObject* p = n->GetChild(&netPins, 0); p; p = p->GetNextPeer(&netPins)) {
            std::int64_t uid = 0;
            p->GetParent(&componentPins)->GetUID(uid);
            sum += uid;
        }
    return sum;
}

// Every name must be that of a component on the board, since the result of the lookup is used at
// once. A name given twice counts twice.
std::int64_t DatabaseBoard::Find(const std::vector<qor_ns::SYS_String>& componentNames) const
{
    std::int64_t sum = 0;
    for (const auto& name : componentNames) {
        std::int64_t uid = 0;
        m_database->GetByName(&component.id, name.c_str())->GetUID(uid);
        sum += uid;
    }
    return sum;
}
