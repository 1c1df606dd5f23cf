// Builds documents that inherit from each other out of the names that the loaders know, loads them, saves the design
// and loads that.

#include "core/exchange_database.h"
#include "core/storage/object_item.h"
#include "platform/core/storage_tree.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/loader.h"
#include "schema/common/storage/table.h"

#include <algorithm>
#include <fstream>
#include <fuzzer/FuzzedDataProvider.h>
#include <iostream>
#include <set>
#include <unistd.h>

using namespace qor_ns;
using SCL::cStorageTree;
using SCL::iStorageItem;
using sdb::StorageTable;
using sdb::TypeFacts;

namespace {

// So few that separate draws often hit the same item, with an empty name and names that contain a
// dot or a line break among them.
const char* const Names[] = {"a", "b", "c", "a.b", "a\n1", "a\n2", "\n", "Name", ""};
const char* const Attributes[] = {"value", "type",    "item",  "end",           "whole", "link", "deleted",
                                  "Name",  "LayerId", "shape", "CoupledLength", "Cm",    "Lm"};
// Limits and what lies past them: 4294967296 needs 33 bits, 99999999999999999999 more than 64, and
// 1e999 is beyond a double. Others are pairs, half a pair or no number at all.
const char* const Numbers[] = {"0",     "1",     "2",          "-1",
                               "65534", "65536", "2147483647", "-2147483648",
                               "1,2",   "1,",    " +3,x",      "1e999",
                               "nan",   "-inf",  "4294967296", "99999999999999999999",
                               "",      "0.5",   "-1,-1",      "2147483647,-2147483648"};
// From no shape at all to a polygon whose points are all the same. The rectangle is 4294967295
// wide, which a signed 32-bit difference can't hold.
const char* const Shapes[] = {"",
                              "Circle closed filled 0,0,5",
                              "Segment width=1e9 0,0 1e9,0",
                              "Polygon closed filled 0,0 9,0 9,9,9,4.5,4.5 Circle closed filled hole 5,2,1",
                              "Rectangle closed -2147483648,0 2147483647,0 2147483647,1 -2147483648,1",
                              "Polygon 0,0 0,0,0,0,0"};

// Aborts instead of throwing, since the fuzzer takes an abort as a crash and keeps the input that
// led to it.
void Require(bool holds, const std::string& what)
{
    if (holds)
        return;
    std::cerr << "Fault: " << what << '\n';
    std::abort();
}

// The folder is made at the first call and carries the process id, so fuzzers running side by side
// don't write into each other's documents. It is removed at a normal exit; after an abort it
// stays, because static destructors don't run then.
std::string Path(int document)
{
    static const struct Folder {
        std::filesystem::path path = std::filesystem::temp_directory_path() / ("fuzz_" + std::to_string(getpid()));
        Folder() { create_directory(path); }
        ~Folder() { remove_all(path); }
    } folder;
    return folder.path / std::to_string(document);
}

// Turns the bytes of the input into documents. One author writes all levels of a run, so the types
// it remembers carry over from a document to those that inherit from it. It only refers to the
// input, which has to outlive it.
class Author {
public:
    explicit Author(FuzzedDataProvider& input) : m_input(input) {}

    // False once the input has ended.
    bool OneIn(int count) { return m_input.ConsumeIntegralInRange(1, count) == count; }

    void WriteDocument(iStorageItem& root)
    {
        // Ends for certain: either the bytes run out or the draw of one in eight comes up.
        while (m_input.remaining_bytes() && !OneIn(8)) {
            // Mostly a type that others have named, so that items meet.
            const TypeFacts& type = *(m_types.empty() || OneIn(4) ? Any(sdb::AllTypes) : Any(m_types));
            // A type is added each time it is used, so those used often become likelier still. The
            // reference is to the facts themselves and not to an element of the vector, which may
            // move its elements here.
            m_types.push_back(&type);
            WriteObject(type, *root.GetChild(type.id->key, true)->GetChild(Text(Names).c_str(), true));
        }
    }

    // Writes a few bytes over those of the file.
    void Damage(const std::string& path)
    {
        // Opening for both reading and writing keeps the contents, but needs a file that exists.
        // The place may be the very end, and then the file grows.
        std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(m_input.ConsumeIntegralInRange<std::int64_t>(0, std::int64_t(std::filesystem::file_size(path))));
        file << m_input.ConsumeRandomLengthString(32);
    }

private:
    // The range must not be empty, or size - 1 would wrap around; WriteObject checks its entries
    // for that reason. The return type keeps the reference, so the address of a result points into
    // the range and not at a copy.
    template <class Range> auto Any(const Range& range) -> decltype(range[0])
    {
        return range[m_input.ConsumeIntegralInRange<std::size_t>(0, std::size(range) - 1)];
    }

    // One text in sixteen is free, up to 80 characters; the others come from the list, as free
    // text would seldom name anything the loaders know.
    template <class Range> std::string Text(const Range& usual)
    {
        return OneIn(16) ? m_input.ConsumeRandomLengthString(80) : Any(usual);
    }

    void WriteObject(const TypeFacts& type, iStorageItem& item)
    {
        // Where the attribute is written, it is mostly 1, but 0 in one of four cases, so that its
        // presence alone doesn't decide.
        if (OneIn(8))
            item.SetIntAttribute("deleted", !OneIn(4));
        const auto& entries = StorageTable::Of(type).entries;
        for (int count = m_input.ConsumeIntegralInRange(0, 6); count > 0 && !entries.empty(); --count) {
            // The few parents would else be lost among the properties.
            const StorageTable::Entry* entry = &Any(entries);
            // Half of the time there are no further tries. Otherwise up to four new draws follow,
            // which stop as soon as an entry is a parent.
            for (int tries = OneIn(2) * 4; tries > 0 && !entry->parent; --tries)
                entry = &Any(entries);
            WriteEntry(*entry, *item.GetChild(entry->item.data(), true));
        }
        Spoil(item);
    }

    // Picks a value that suits the entry, so that much of the document gets past the parsing and
    // into the loaders. Misfits come from the free texts and from Spoil, which runs last and may
    // overwrite what was just written.
    void WriteEntry(const StorageTable::Entry& entry, iStorageItem& item)
    {
        if (entry.parent) {
            WriteRelation(*entry.parent, item);
        } else if (entry.form == StorageTable::Entry::Form::Shape) {
            item.SetStringAttribute("shape", Text(Shapes));
        } else if (entry.property && entry.property->isIndexed) {
            item.GetChild(OneIn(2) ? "1" : "0", true)->SetStringAttribute("value", Text(Numbers));
        } else if (entry.property && entry.property->names && OneIn(2)) {
            // The names end with a null pointer and carry no length, so they are counted before
            // one can be drawn.
            std::size_t count = 0;
            while (entry.property->names[count])
                ++count;
            item.SetStringAttribute("value", Any(std::span(entry.property->names, count)));
        } else {
            const bool isText = entry.property && entry.property->kind == sdb::Kind::Text;
            item.SetStringAttribute("value", isText ? Text(Names) : Text(Numbers));
        }
        Spoil(item);
    }

    void WriteRelation(const sdb::ParentFacts& parent, iStorageItem& item)
    {
        // The type of the parent is remembered, so that later objects are often of that type and
        // the relation can find its other end.
        m_types.push_back(parent.type ? parent.type : Any(OneIn(2) ? sdb::AllTypes : m_types));
        // A parent of any type has to be named in the item. This must come before the link type is
        // added, while the last element is still the parent's type.
        if (!parent.type)
            item.SetStringAttribute("type", m_types.back()->id->key);
        if (parent.link)
            m_types.push_back(parent.link);
        item.SetStringAttribute("value", Text(Names));
        if (OneIn(2))
            item.SetIntAttribute("whole", 1);
        // Without bytes the provider answers the lower bound, 1, and OneIn(2) is false. Loops like
        // this one therefore end with the input.
        while (OneIn(2)) {
            iStorageItem& listed = *item.GetChild(Text(Names).c_str(), true);
            if (OneIn(2))
                listed.SetStringAttribute("link", Text(Names));
            Spoil(listed);
        }
    }

    // Adds what may or may not belong there.
    void Spoil(iStorageItem& item)
    {
        while (OneIn(3)) {
            const char* const attribute = Any(Attributes);
            item.SetStringAttribute(attribute, OneIn(2) ? Text(Names) : Text(Numbers));
        }
        if (OneIn(16))
            item.GetChild(Text(Names).c_str(), true);
        if (OneIn(8))
            item.SetFinal(true);
    }

    FuzzedDataProvider& m_input;
    std::vector<const TypeFacts*> m_types;
};

struct Design : DVQ_Database {
    Design() : DVQ_Database(SDBAIF::CreateDatabase().get()) { SetGeomStackup("Main", 2); }

    // Also those of the types that Load passes over.
    void ReadEachItemIntoNewObject(iStorageItem& root)
    {
        iStorageItem *section, *item;
        for (SCL::tHandle<void> sections; root.GetNextChild(sections, &section);) {
            // Null for a section that names no known type; the inner loop then doesn't start.
            const TypeFacts* const type = sdb::TypeNamed(section->ViewName());
            for (SCL::tHandle<void> items; type && section->GetNextChild(items, &item);) {
                const std::unique_ptr<sdb::Handle> object(type->makeHandle());
                object->Create(this);
                sdb::StorageLoader loader(this, *type);
                loader.LoadProperties(*object, item);
                // Writes into a tree that lives only for this statement. What matters is that
                // saving copes with whatever the loader has put into the object.
                loader.SaveProperties(*object, cStorageTree().GetRoot(), false);
            }
        }
    }

    // The objects that come back from storage. Entries of the dictionary are left out: naming an attribute may make
    // one.
    std::multiset<std::string> NamedObjects()
    {
        // A multiset, because two objects may have the same type and name, and the loss of one of
        // them has to show.
        std::multiset<std::string> objects;
        for (const TypeFacts* type : sdb::AllTypes) {
            const StorageTable& table = StorageTable::Of(*type);
            if (!table.comesBack || type->id == &DBUID_AttributeName)
                continue;
            for (sdb::AnyHandle object(*type, nullptr); object.GetNext(this);)
                if (!sdb::ItemOf(table, *object.GetHandle()).empty())
                    objects.insert(type->name + (' ' + table.NameOf(*object.GetHandle())));
        }
        return objects;
    }

    // Answers the objects that come back.
    std::multiset<std::string> SaveAndLoad(cStorageTree& tree, bool modifiedOnly, const std::string& path)
    {
        // Takes the design through a tree, a file and a second tree into another design, so that
        // writing and reading are both tried.
        Save(tree.GetRoot(), modifiedOnly);
        cStorageTree written;
        const bool isRead = tree.Save(path) && written.Load(path);
        Require(isRead, tree.GetError() + written.GetError());
        // Shared by all calls and inputs, hence cleared before each load.
        static Design loaded;
        loaded.Clear();
        loaded.Load(written.GetRoot());
        return loaded.NamedObjects();
    }
};

} // namespace

// Writes up to three documents, each inheriting from the one before, and loads the last. What the
// design then holds must come through a full save and load with no named object lost or added.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    FuzzedDataProvider input(data, size);
    const int levels = input.ConsumeIntegralInRange(1, 3);
    const bool isDamaged = input.ConsumeIntegralInRange(0, 15) == 15;
    const bool readsEachItem = input.ConsumeBool();
    Author author(input);
    static Design design; // making one takes longer than all the rest
    design.Clear();
    cStorageTree tree;
    for (int level = 0; level < levels; ++level) {
        // Level 0 starts from an empty tree; level 2, for example, inherits from file 1, which was
        // written in the pass before.
        Require(level == 0 || tree.Inherit(Path(level - 1)), "a written document can't be inherited");
        author.WriteDocument(*tree.GetRoot());
        Require(tree.Save(Path(level)), "a document can't be written");
        if (author.OneIn(4)) // so that the last load finds objects that it didn't make
            design.Load(tree.GetRoot());
    }
    if (isDamaged)
        author.Damage(Path(levels - 1));
    // Only a damaged document may fail to load, and then it has to leave an error text and an
    // empty root. A damaged one that can still be read goes on like the others.
    if (!tree.Load(Path(levels - 1))) {
        Require(isDamaged && !tree.GetError().empty() && !tree.GetRoot()->HasContent(), "a failed read isn't clean");
        return 0;
    }

    design.Load(tree.GetRoot());
    // The second load meets the objects that the first has made, and so takes the way of finding
    // instead of making.
    design.Load(tree.GetRoot());
    if (readsEachItem)
        design.ReadEachItemIntoNewObject(*tree.GetRoot());
    // Here it is enough that the changes can be written and loaded. The file is number `levels`,
    // one past the documents: with three levels these are 0, 1 and 2, and the save goes to 3.
    design.SaveAndLoad(tree, true, Path(levels));
    cStorageTree whole;
    const std::multiset<std::string> comeBack = design.SaveAndLoad(whole, false, Path(levels));
    std::vector<std::string> changed;
    // Needs sorted ranges, which multisets are. It keeps what only one side has, so an object that
    // is lost and one that is added both appear.
    std::ranges::set_symmetric_difference(design.NamedObjects(), comeBack, std::back_inserter(changed));
    for (const std::string& object : changed)
        Require(false, "a full save loses or adds " + object);
    return 0;
}
