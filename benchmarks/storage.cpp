/*
 * Measures how a board is saved and loaded, through the library and through plain structs with the
 * XML library. A tiny board saved first provides the sample items that PlainFileBoard copies. The
 * measured steps run in child processes and hand their results on as files in a temporary folder.
 * Before any ratio is printed, both files must agree line by line, and the library's file must
 * bring back each pin's net and each attribute's component.
 */
#include "benchmarks/storage.h"

#include "benchmarks/measure.h"
#include "benchmarks/plain_file.h"
#include "benchmarks/typed_board.h"
#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/general/GoAttribute.h"

#include <fstream>
#include <stdexcept>

namespace fs = std::filesystem;
using qor_ns::SCL::cStorageTree;

namespace {

// The folder goes with its files when CompareStorage ends, also by an exception. A measured child
// that ends through _exit leaves it alone.
struct Folder {
    Folder()
    {
        std::string name = fs::temp_directory_path() / "sdb-benchmark-XXXXXX";
        // mkdtemp writes the final name over the six X, so it needs the string's own buffer.
        if (!mkdtemp(name.data()))
            throw std::runtime_error("no folder for the files");
        path = name;
    }
    ~Folder() { fs::remove_all(path); }

    fs::path path;
};

std::unique_ptr<TypedBoard> BoardWithAttributes(const BoardPlan& plan)
{
    auto board = std::make_unique<TypedBoard>(plan);
    DVQ_BeoComponent component;
    for (const BoardPlan::Object& planned : plan.attributes) {
        DVQ_GoAttribute attribute;
        attribute.Create(&board->Design());
        attribute.SetUID(planned.uid);
        attribute.SetName(planned.name);
        attribute.SetValue(BoardPlan::attributeValue);
        // The handle moves on by one component per attribute, which puts attribute i on component
        // i. CheckThatAllCameBack expects the same pairs.
        component.GetNext(&board->Design());
        component.IncludeGoAttribute(attribute);
    }
    return board;
}

void Save(DVQ_Database& design, const fs::path& path)
{
    cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    if (!tree.Save(path.string()))
        throw std::runtime_error(tree.GetError());
}

std::unique_ptr<DVQ_Database> Load(const fs::path& path)
{
    cStorageTree tree;
    if (!tree.Load(path.string()))
        throw std::runtime_error(tree.GetError());
    auto design = std::make_unique<DVQ_Database>(qor_ns::SDBAIF::CreateDatabase().get());
    design->Load(tree.GetRoot());
    return design;
}

// The XML library puts a blank before the end of an empty element.
void CheckThatBothAreTheSame(const fs::path& first, const fs::path& second)
{
    const auto nextLine = [](std::istream& file) {
        std::string line;
        std::getline(file, line);
        // In a line of 10 characters that ends this way, the blank at index 7 goes.
        return line.ends_with(" />") ? line.erase(line.size() - 3, 1) : line;
    };
    // Goes on until both files have ended. The shorter one then yields empty lines, which differ
    // from any line with content.
    for (std::ifstream a(first), b(second); a || b;)
        if (nextLine(a) != nextLine(b))
            throw std::runtime_error(first.filename().string() + " and " + second.filename().string() + " differ");
}

// Nets come back in the order in which the pins name them, so the loaded board is compared object by object.
void CheckThatAllCameBack(const DVQ_Database& design, const BoardPlan& plan)
{
    using Ids = SDB_Database;
    const auto& root = *design.GetObject();
    const auto hasParent = [&](const sdb::DBUID& type, const BoardPlan::Object& planned, const sdb::DBUID& relation,
                               const BoardPlan::Object& plannedParent) {
        const sdb::iDBObject* const object = root.GetByUID(&type, planned.uid);
        // A missing object or parent counts as a difference, just like a wrong one.
        const sdb::iDBObject* const parent = object ? object->GetParent(&relation) : nullptr;
        std::int64_t uid = 0;
        return parent && parent->GetUID(uid) && uid == plannedParent.uid;
    };
    bool isWhole = true;
    for (std::size_t i = 0; i < plan.pins.size(); ++i)
        isWhole &= hasParent(Ids::DBUID_BeoPin, plan.pins[i], Ids::DBUID_BeoNet_BeoPin, plan.nets[plan.pinNets[i]]);
    for (std::size_t i = 0; i < plan.attributes.size(); ++i)
        isWhole &= hasParent(Ids::DBUID_GoAttribute, plan.attributes[i], Ids::DBUID_BeoComponent_GoAttribute,
                             plan.components[i]);
    if (!isWhole)
        throw std::runtime_error("the loaded board differs");
}

} // namespace

void CompareStorage(const BoardPlan& plan)
{
    const Folder folder;
    const fs::path sample = folder.path / "sample.xml";
    const fs::path file = folder.path / "library.xml";
    const fs::path plainFile = folder.path / "plain.xml";
    Save(BoardWithAttributes(BoardPlan(1))->Design(), sample);

    Costs save, plainSave, load, plainLoad;
    for (int round = 0; round < 3; ++round) {
        fs::remove(file);
        fs::remove(plainFile);
        std::unique_ptr<TypedBoard> board;
        std::unique_ptr<PlainFileBoard> plain;
        // The board is built in the child before the clock starts. In the parent, the pointer
        // stays null.
        save.Add(MeasureApart([&] { Save(board->Design(), file); }, [&] { board = BoardWithAttributes(plan); }));
        // Without release() the design would be destroyed inside the measured work, which would
        // add to the time and hide its memory. Both loads read the library's file, so the save has
        // to come first.
        load.Add(MeasureApart([&] { Load(file).release(); }));
        plainLoad.Add(MeasureApart([&] { plain->Load(file); }, [&] { plain = std::make_unique<PlainFileBoard>(); }));
        plainSave.Add(MeasureApart([&] { plain->Save(plainFile, sample); },
                                   [&] { plain = std::make_unique<PlainFileBoard>(plan); }));
    }
    CheckThatBothAreTheSame(file, plainFile);
    CheckThatAllCameBack(*Load(file), plan);
    Print("storage.save", "s", save.time, plainSave.time);
    Print("storage.load", "s", load.time, plainLoad.time);
    // The peak is compared because the XML trees are gone again once loading returns.
    Print("storage.memory", "MB", load.peak, plainLoad.peak);
}
