// A host runs for days and receives a board again and again, each time a little changed. It then holds the same as a
// new database after the same calls.

#include "schema/board/BeoBoardOutline.h"
#include "schema/board/BeoCell.h"
#include "schema/board/BeoCellPlacementOutline.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoContour.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoPlacementOutline.h"
#include "schema/board/BeoPlaneData.h"
#include "schema/board/BeoTeardrop.h"
#include "schema/board/BeoTrace.h"
#include "tests/core/whole/snapshot.h"
#include "tests/schema/client.h"

#include <cstdlib>
#include <random>

using namespace client;

namespace {

// The values are sent as they are, as attribute 2038 of a layer.
enum LayerType { Conductor = 0, Insulation = 2, Silk = 19, Bodies = 37 };

// Keeps the text.
Call Named(const std::string& name)
{
    // The string is captured by value, since the call runs later, when a temporary such as "N1" is
    // gone.
    return [name](DVQ_InputInterface& to) { return to.OnSetAttributeString(53, name.c_str()); };
}

struct Layer {
    int id;
    std::string name;
    LayerType type;
};
struct Component {
    // The name comes from number and not from id, so a name can pass from one component to another
    // while the ids stay.
    int id, number, cell;
    bool isOnTop;
    std::vector<int> pinNumbers; // by pin
};
struct Copper {
    DVQ_UID uid;
    // A net of 0 means none, others are 1 to 3. The layer is an id, not a position, so copper
    // stays with its layer when layers move.
    int net, layer, place;
    bool isLayerNamed;
};

// The client's own board, which it can change and send.
class Board {
public:
    // The seed decides both the first board and the changes, so a failing run can be repeated by
    // its seed in the same build.
    explicit Board(unsigned seed) : m_random(seed)
    {
        m_layers = {{1, "Top", Conductor},    {2, "Core", Insulation}, {3, "GND", Conductor}, {4, "PWR", Conductor},
                    {5, "Bottom", Conductor}, {6, "Silk", Silk},       {7, "Bodies", Bodies}};
        for (int i = 0; i < 4; ++i)
            AddComponent();
        for (int i = 0; i < 12; ++i)
            AddCopper();
    }

    void Change()
    {
        // Gives 0 to 11. Only 10 has no label of its own and reaches the default, which moves a
        // piece of copper.
        switch (Below(12)) {
        case 0:
            return InsertLayer();
        case 1:
            return RemoveLayer();
        case 2:
            // Places decide the numbers that are sent, so two layers swap numbers while they keep
            // ids and names. Both picks may be the same layer, and then nothing changes.
            return std::swap(m_layers[AnyInnerLayer()], m_layers[AnyInnerLayer()]);
        case 3:
            return std::swap(m_layers[AnyLayer()].name, m_layers[AnyLayer()].name);
        case 4:
            return void(m_layers[AnyLayer()].name = "Renamed " + std::to_string(++m_lastId));
        case 11: // one that has been inserted takes the name of the next one, and so on
            for (int place = 0; Layer & layer : m_layers)
                layer.name = "L" + std::to_string(++place);
            return;
        case 5: // U1 to U4 become U2 to U5
            for (Component& component : m_components)
                ++component.number;
            return;
        case 6:
            // The pins keep their ids and only trade names. As they are sent one by one, a name
            // can arrive while another pin still bears it.
            return void(std::ranges::shuffle(Any(m_components).pinNumbers, m_random));
        case 7:
            m_components.erase(m_components.begin() + Below(m_components.size()));
            return AddComponent();
        case 8: {
            Component& moved = Any(m_components);
            moved.isOnTop = !moved.isOnTop;
            return;
        }
        case 9:
            m_copper.erase(m_copper.begin() + Below(m_copper.size()));
            return AddCopper();
        default:
            Copper& moved = Any(m_copper);
            moved.layer = m_layers[AnyLayer()].id;
            // Moved copper gets a net from 1 to 3; only AddCopper() can leave it without one.
            moved.net = Below(3) + 1;
        }
    }

    std::vector<Update> Updates() const
    {
        std::vector<Update> updates;
        // Layers have to come first: Receive() looks at the update before any that is not a layer,
        // and the first update has none before it.
        AddLayers(updates);
        for (const int id : {1, 2, 3})
            updates.push_back({Uid<DVQ_BeoNet>(id), {Named("N" + std::to_string(id))}});
        for (const int id : {1, 2}) {
            updates.push_back({Uid<DVQ_BeoCell>(id), {Named(id == 1 ? "SO4" : "HDR"), Long(2054, 8 + id)}});
            // The ids 16 and 17 belong to the first cell, 26 and 27 to the second.
            for (const int layer : {6, 7})
                updates.push_back({Uid<DVQ_BeoCellPlacementOutline>(10 * id + layer),
                                   {Parent(Uid<DVQ_BeoCell>(id)), Box(layer, -10, layer * id)}});
        }
        for (const Component& component : m_components)
            AddTo(updates, component);
        for (const Copper& copper : m_copper)
            AddTo(updates, copper);
        updates.push_back({Uid<DVQ_BeoBoardOutline>(1), {Box(1, 0, 1000)}});
        // Its far edge follows the number of layers, 1107 with 7 of them, so the contour changes
        // whenever that number does.
        updates.push_back({Uid<DVQ_BeoContour>(1), {Box(1, 900, 1100 + int(m_layers.size()))}});
        return updates;
    }

private:
    // The end must not be 0. Components and copper stay at 4 and 12 between changes, since an
    // erased one is replaced at once.
    int Below(std::size_t end) { return int(m_random() % end); }
    template <class T> T& Any(std::vector<T>& all) { return all[Below(all.size())]; }
    std::size_t AnyLayer() { return Below(m_layers.size()); }
    // Top and bottom stay, since pads and components name them.
    std::size_t AnyInnerLayer() { return 1 + Below(m_layers.size() - 4); }

    void InsertLayer()
    {
        const int id = ++m_lastId;
        const auto next = m_layers.begin() + AnyInnerLayer();
        std::string name = "Layer " + std::to_string(id);
        // Half of the time the new layer takes the name of the next one, which gets the new name
        // instead. This has to come before the insertion, which makes the iterator invalid.
        if (Below(2))
            next->name.swap(name);
        m_layers.insert(next, {id, name, Below(3) ? Conductor : Insulation});
    }
    void RemoveLayer()
    {
        // At least 6 layers remain, so there are 2 or more inner places to pick from.
        if (m_layers.size() < 7)
            return;
        const auto removed = m_layers.begin() + AnyInnerLayer();
        // Copper of the removed layer goes to Top before the layer is erased, since NumberOf()
        // needs to find the layer of each piece.
        for (Copper& copper : m_copper)
            if (copper.layer == removed->id)
                copper.layer = 1;
        m_layers.erase(removed);
    }
    void AddComponent()
    {
        const int id = ++m_lastId;
        m_components.push_back({id, 0, 1 + Below(2), Below(2) == 0, {1, 2, 3}});
        // All are numbered anew from 1. If U2 of U1 to U4 has been erased, U3 and U4 move up and
        // the new component is U4.
        for (int number = 0; Component & component : m_components)
            component.number = ++number;
    }
    void AddCopper()
    {
        // The id 0 is of no account here; only the type codes are used.
        const std::int16_t types[] = {Uid<DVQ_BeoConductiveShape>(0).type, Uid<DVQ_BeoPlaneData>(0).type,
                                      Uid<DVQ_BeoTeardrop>(0).type, Uid<DVQ_BeoTrace>(0).type};
        m_copper.push_back({{++m_lastId, types[Below(4)]}, Below(4), m_layers[AnyLayer()].id, Below(9), Below(4) == 0});
    }

    // The place of the layer counted from 1. Bottom, with id 5, is number 5 at first and 6 once a
    // layer has been inserted above it. An unknown id would give one more than the number of
    // layers.
    int NumberOf(int layer) const { return int(std::ranges::find(m_layers, layer, &Layer::id) - m_layers.begin()) + 1; }
    Call Box(int layer, int from, int to) const
    {
        // Shapes carry the number of their layer, so an inserted layer changes the shapes of all
        // layers below it.
        return Shape(DVQ_Geometry()
                         .SetLayer(NumberOf(layer))
                         .Add(DVQ_Polyline::Box({100 * from, 100 * from}, {100 * to, 100 * to})));
    }

    void AddLayers(std::vector<Update>& updates) const
    {
        // One counts all layers, the other only conductors: at first GND is number 3 but the
        // second electrical layer.
        int number = 0, electrical = 0;
        for (const Layer& layer : m_layers) {
            std::vector<Call> calls = {Named(layer.name), Long(45, ++number), Long(2038, layer.type)};
            if (layer.type == Conductor)
                calls.push_back(Long(2092, ++electrical));
            updates.push_back({Uid<DVQ_BeoLayer>(layer.id), calls});
        }
    }
    void AddTo(std::vector<Update>& updates, const Component& component) const
    {
        const DVQ_UID uid = Uid<DVQ_BeoComponent>(component.id);
        updates.push_back(
            {uid,
             {Named("U" + std::to_string(component.number)), Long(2077, component.isOnTop ? 1 : 3),
              Parent(Uid<DVQ_BeoLayer>(component.isOnTop ? 1 : 5)), Parent(Uid<DVQ_BeoCell>(component.cell))}});
        updates.push_back({Uid<DVQ_BeoPlacementOutline>(component.id), {Parent(uid), Box(7, 0, component.id)}});
        for (int pin = 0; const int number : component.pinNumbers) {
            // Component 11 has the pins 111 to 113. Three pins each fit into the step of 10, so
            // ids of different components don't meet.
            const int id = 10 * component.id + ++pin;
            std::vector<Call> calls = {Named(std::to_string(number)), Parent(uid)};
            // The first pin gets no net and is left for the end of the load to gather; the others
            // go to nets 2 and 3.
            if (pin > 1)
                calls.push_back(Parent(Uid<DVQ_BeoNet>(pin)));
            updates.push_back({Uid<DVQ_BeoPin>(id), calls});
            updates.push_back({Uid<DVQ_BeoPadInstance>(id),
                               {Calling(&DVQ_InputInterface::OnSetAttributeBool, std::int16_t(2049), pin == 3),
                                Box(pin == 1 ? 1 : 5, 30 * pin, 30 * pin + 10), Parent(Uid<DVQ_BeoPin>(id))}});
        }
    }
    void AddTo(std::vector<Update>& updates, const Copper& copper) const
    {
        // A teardrop takes no geometry off the copper, and keeps the one that it has.
        if (copper.uid.type == Uid<DVQ_BeoTeardrop>(0).type && m_layers[NumberOf(copper.layer) - 1].type != Conductor)
            return;
        std::vector<Call> calls;
        if (copper.net)
            calls.push_back(Parent(Uid<DVQ_BeoNet>(copper.net)));
        if (copper.isLayerNamed && copper.uid.type != Uid<DVQ_BeoTrace>(0).type)
            calls.push_back(Parent(Uid<DVQ_BeoLayer>(copper.layer)));
        calls.push_back(Box(copper.layer, 20 * copper.place, 20 * copper.place + 30));
        updates.push_back({copper.uid, calls});
    }

    std::mt19937 m_random;
    std::vector<Layer> m_layers;
    std::vector<Component> m_components;
    std::vector<Copper> m_copper;
    // Starts above the fixed ids 1 to 7 of the layers and serves layers, components and copper
    // alike, so an id isn't used again after a removal.
    int m_lastId = 10;
};

void Receive(Design& design, const std::vector<Update>& updates, const std::vector<Update>& former)
{
    design.OnStartLoad();
    // Only what the new revision lacks is deleted. The rest is sent again in full onto the objects
    // that are there.
    for (const Update& update : former)
        if (std::ranges::find(updates, update.object, &Update::object) == updates.end())
            design.OnDeleteObject(update.object);
    const auto isLayer = [](const Update& update) { return update.object.type == Uid<DVQ_BeoLayer>(0).type; };
    for (const Update& update : updates) {
        // True once, at the first update after the layers, which stand together at the front.
        if (!isLayer(update) && isLayer(*(&update - 1)))
            design.OnStartLoad(); // of another client, which has no layers
        design.Receive(update);
    }
}

// Without the lines that stay by design, or that the library numbers.
Snapshot Compared(const Design& design)
{
    Snapshot lines = SnapshotOf(design);
    std::erase_if(lines, [](const std::string& line) { return line.find(": SmdPin ") != line.npos; });
    return lines;
}

} // namespace

// SEEDS=5000 tries more of them.
TEST(ChangedBoards, EqualThoseThatANewDatabaseReceives)
{
    const char* const seeds = std::getenv("SEEDS");
    // Stops after the first seed that fails, so the trace shows the one to look at.
    for (unsigned seed = 0; seed < (seeds ? std::strtoul(seeds, nullptr, 10) : 20) && !HasFailure(); ++seed) {
        Board board(seed);
        Design design, other;
        // Both databases work on one root, so what one of them receives must also hold for the
        // other.
        other.Attach(design.GetObject(), nullptr);
        other.OnStartLoad();
        std::vector<Update> former;
        for (int revision = 0; revision < 6 && !HasFailure(); ++revision) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", revision " + std::to_string(revision));
            const std::vector<Update> updates = board.Updates();
            // Revisions 0 and 3 go to the second database, the rest to the first, while the ends
            // of loads alternate. Revision 2, for example, is received by the first and ended by
            // the second.
            Receive(revision % 3 ? design : other, updates, former);
            (revision % 2 ? design : other).OnEndLoad();

            // Gets this revision alone, with no former objects to delete or rename, and so shows
            // what the board must look like.
            Design fresh;
            for (const Update& update : updates)
                fresh.Receive(update);
            fresh.OnEndLoad();
            EXPECT_EQ("", Differences(Compared(fresh), Compared(design)));
            former = updates;
            // Several changes fall between two revisions, so that they also meet in combination,
            // such as a layer that is moved and renamed.
            for (int change = 0; change < 3; ++change)
                board.Change();
        }
    }
}
