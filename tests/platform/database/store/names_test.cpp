/*
 * Looks up database objects by name and by UID, both in a whole design and among the children of
 * one parent, while the objects are renamed, moved and deleted. The tests build pins, parts and
 * vias through the DesignTest fixture and compare the answers with lists or simple searches of
 * their own. Where equal names compete in a plain search, the first object must win: the first
 * created in a design, the first in child order under a parent. The random tests take their seed
 * from GoogleTest's flag, so a failing run can be repeated.
 */
#include "platform/database/known_name.h"
#include "tests/platform/database/design.h"

#include <algorithm>
#include <array>
#include <random>
#include <set>

namespace qor_ns::SDBAIF {

namespace {

class Names : public DesignTest {
protected:
    static SYS_String NameOf(const iDBObject* object)
    {
        SYS_String name;
        object->GetName(name);
        return name;
    }
};

} // namespace

TEST_F(Names, AreFoundWhateverTheirLength)
{
    Objects pins;
    SYS_String name;
    // Each name is the one before plus a letter: a, ah, aho, ahov and so on up to 600 letters. As
    // each is a prefix of all later ones, a search that compared only the beginning would find the
    // wrong pin.
    for (int i = 0; i < 600; ++i) {
        name += char('a' + i * 7 % 26);
        pins.push_back(AddPin(name.c_str()));
    }
    name.clear();
    for (int i = 0; i < 600; ++i) {
        name += char('a' + i * 7 % 26);
        ASSERT_EQ(pins[i], design->GetByName(&pin, name.c_str())) << name;
        ASSERT_EQ(name, NameOf(pins[i]));
        // No name contains a question mark, so this text is as long as the next pin's name and
        // differs from it in the last character alone.
        ASSERT_EQ(nullptr, design->GetByName(&pin, (name + '?').c_str()));
    }
    EXPECT_EQ(nullptr, design->GetByName(&pin, ""));
    EXPECT_EQ(nullptr, design->GetByName(&pin, nullptr));
    EXPECT_EQ(nullptr, design->GetByName(nullptr, "a"));
}

// Each set of values gives another layout, in the end one for each object, and many bodies outgrow their room.
TEST_F(Names, AndUIDsAreFoundWhereverTheyLieInTheObject)
{
    // The 12 bits of i choose which drill values a via gets, so the 4096 vias go through each
    // subset once.
    constexpr int valueCount = 12, count = 1 << valueCount;
    const DBUID via = Number("Via"), viaName = Number("Via\nName"), drill = Number("Via\nDrill");
    Objects vias;
    for (int i = 0; i < count; ++i) {
        const SYS_String name = std::to_string(i);
        ASSERT_EQ(nullptr, design->GetByName(&via, name.c_str()));
        ASSERT_EQ(nullptr, design->GetByUID(&via, i));
        iDBObject* const object = vias.emplace_back(design->Create(&via));
        // Both 11 and 7 are below valueCount, so each via gets its name and its UID exactly once,
        // at changing places among the drill values. For i = 5, drill values 0 and 2 come first,
        // then name and UID at step 5. For i = 4095, the UID comes at step 0 and the name at step
        // 3.
        for (int step = 0; step < valueCount; ++step) {
            if (step == i % 11)
                object->SetProp(&viaName, name);
            if (step == i % 7)
                object->SetUID(i);
            if (i >> step & 1)
                object->SetProp(&drill, 0.3, step);
        }
        object->SetProp(&viaName, "second", 1);
    }
    for (int i = 0; i < count; ++i) {
        ASSERT_EQ(std::to_string(i), NameOf(vias[i]));
        ASSERT_EQ(vias[i], design->GetByName(&via, std::to_string(i).c_str())) << i;
        ASSERT_EQ(vias[i], design->GetByUID(&via, i)) << i;
    }
    EXPECT_EQ(nullptr, design->GetByName(&via, "second")) << "only the first value is the name";
}

// Both ways of searching would take minutes if they looked at the equal names one by one.
TEST_F(Names, OfManyEqualsLeadToTheFirst)
{
    constexpr int count = 100'000;
    iDBObject* const parent = AddPart();
    Objects pins;
    for (int i = 0; i < count; ++i)
        pins.push_back(AddPin("VCC"));
    // In the relation they stand the other way round.
    for (auto next = pins.rbegin(); next != pins.rend(); ++next)
        parent->Include(&partPin, *next);

    // The two ends move towards the middle. pins[first] is the first VCC left in the design, and
    // pins[last] the first left in the relation. Even rounds rename both and odd rounds delete
    // them, so equal names disappear in both ways.
    for (int first = 0, last = count - 1; first < last; ++first, --last) {
        ASSERT_EQ(pins[first], design->GetByName(&pin, "VCC"));
        ASSERT_EQ(pins[last], parent->GetByName(&partPin, "VCC"));
        if (first % 2 == 0) {
            pins[first]->SetProp(&pinName, "GND");
            pins[last]->SetProp(&pinName, "GND");
        } else {
            pins[first]->Delete();
            pins[last]->Delete();
        }
        // Round 0 renamed the two outermost pins and no later round touches them, so each stays
        // the first GND in its own order.
        ASSERT_EQ(pins[0], design->GetByName(&pin, "GND"));
        ASSERT_EQ(pins[count - 1], parent->GetByName(&partPin, "GND"));
    }
    EXPECT_EQ(nullptr, design->GetByName(&pin, "VCC"));
    EXPECT_EQ(nullptr, parent->GetByName(&partPin, "VCC"));
    EXPECT_EQ(pins[0], design->GetByName(&pin, "GND"));
}

TEST_F(Names, OfChildrenAreFoundUnderEachParent)
{
    const DBUID shared = Relation("Part\nShared", {.parentType = &part, .shared = true});
    for (const DBUID* relation : {&partPin, &shared}) {
        constexpr int parentCount = 40;
        Objects parents;
        for (int i = 0; i < parentCount; ++i) {
            parents.push_back(AddPart());
            for (int number = 1; number <= 30; ++number)
                parents[i]->Include(relation, AddPin(std::to_string(number).c_str()));
        }
        for (iDBObject* parent : parents) {
            const Objects pins = ChildrenOf(parent, *relation);
            EXPECT_EQ(pins[6], parent->GetByName(relation, "7"));
            // Now pins[6] and pins[7] are both called 8, and the one that stands first must be
            // found.
            pins[6]->SetProp(&pinName, "8");
            EXPECT_EQ(nullptr, parent->GetByName(relation, "7"));
            EXPECT_EQ(pins[6], parent->GetByName(relation, "8"));
            parent->Exclude(relation, pins[6]);
            EXPECT_EQ(pins[7], parent->GetByName(relation, "8"));
            // A child that is included again goes to the end, so pins[7] now stands before
            // pins[6].
            parent->Include(relation, pins[6]);
            EXPECT_EQ(pins[7], parent->GetByName(relation, "8"));
            // In partPin this takes pins[7] from its old parent, where pins[6] is then the only 8.
            // In the shared relation it stays under both. In parents[0] itself the pin is there
            // already and must keep its place.
            parents[0]->Include(relation, pins[7]);
            EXPECT_EQ(relation == &shared || parent == parents[0] ? pins[7] : pins[6],
                      parent->GetByName(relation, "8"));
        }
    }
}

// They stand in files, which other processes write too: nothing but the design may tell in them.
TEST_F(Names, AreGivenWhereATypeHasNone)
{
    const DBUID link = Number("Link");
    constexpr int count = 5000;
    std::vector<std::vector<SYS_String>> rounds;
    for (const auto& taker : {design, CreateDatabase(), design}) {
        taker->Clear();
        std::vector<SYS_String>& names = rounds.emplace_back();
        for (int i = 0; i < count; ++i) {
            iDBObject* const object = taker->Create(&link);
            // Object 10 asks for UID 5, which object 5 was given before. Neither is deleted, since
            // only multiples of 3 are, so the names of the living must still differ while the
            // names noted on creation contain one repeat.
            if (i % 5 == 0)
                object->SetUID(i == 10 ? 5 : i);
            names.push_back(NameOf(object));
            iDBObject* const holder = taker->Create(&part);
            holder->Include(&partPin, object);
            // Getting a parent must not change a name that was given.
            EXPECT_EQ(names.back(), NameOf(object));
            if (i % 3 == 0)
                object->Delete();
        }
        std::set<SYS_String> living;
        for (iDBObject* object = taker->GetChild(&link, 0); object; object = object->GetNextPeer(&link))
            living.insert(NameOf(object));
        EXPECT_EQ(taker->GetCount(&link), std::ssize(living));
        EXPECT_EQ(count - 1, std::ssize(std::set(names.begin(), names.end())))
            << "also the name of a deleted object stays its own";
    }
    EXPECT_EQ(rounds[0], rounds[1]);
    EXPECT_EQ(rounds[0], rounds[2]) << "a design that has been cleared is like a new one";
    EXPECT_EQ("Link_5", rounds[0][5]) << "by its UID, also when the design has come about in another way";
    EXPECT_EQ("", NameOf(AddPart())) << "a part has a name, if only an empty one";
}

TEST_F(Names, OfClientsAreFoundWhateverUsersCallTheObjects)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const iDBObject* const parents[] = {AddPart(), AddPart()};
    // There are never more than 20 pins for 12 names, so names repeat often and a change to one
    // bearer must not hide another.
    for (int step = 0; step < 2000; ++step) {
        const std::string name = "N" + std::to_string(random() % 12);
        const Authorship author(random() % 2 ? Author::Client : Author::Host);
        const std::int64_t count = design->GetCount(&pin);
        iDBObject* const object = count < 20 ? nullptr : design->GetChild(&pin, std::int64_t(random() % count));
        if (!object)
            AddPinTo(const_cast<iDBObject*>(parents[random() % 2]), name.c_str());
        else if (random() % 8 == 0)
            object->Delete();
        else
            object->SetProp(&pinName, name);

        // The change above was made as client or host at random, but the searches and the names
        // they are compared with are read as the client.
        const Authorship client(Author::Client);
        const auto isKnown = [&](const iDBObject* pin) { return KnownNameOf(*pin) == name; };
        for (const iDBObject* parent : parents) {
            const iDBObject* const found = parent->GetByKnownName(&partPin, name.c_str());
            // Equal names leave open which bearer is returned; only whether there is one is
            // compared with a plain walk over the children.
            ASSERT_EQ(std::ranges::any_of(ChildrenOf(parent, partPin), isKnown), found != nullptr) << step;
            ASSERT_TRUE(!found || (isKnown(found) && parent->IsIncluded(&partPin, found))) << step;
        }
        const iDBObject* const found = design->GetByKnownName(&pin, name.c_str());
        ASSERT_TRUE(found ? isKnown(found)
                          : !parents[0]->GetByKnownName(&partPin, name.c_str()) &&
                                !parents[1]->GetByKnownName(&partPin, name.c_str()))
            << step;
    }
}

TEST_F(Names, AreTexts)
{
    iDBObject* const object = AddPart();
    // A negative result means refused: a number is no name, and the name stays empty.
    EXPECT_GT(0, object->SetProp(&partName, 255));
    EXPECT_EQ("", NameOf(object));
    EXPECT_LT(0, object->SetProp(&partName, "U1"));
    EXPECT_EQ(object, design->GetByName(&part, "U1"));
}

TEST_F(Names, GetTheLowestFreeNumberWhateverComesAndGoes)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    Objects pins(100);
    std::ranges::generate(pins, [&] { return AddPin(); });
    for (int step = 0; step < 20'000; ++step) {
        // A reference, so that a replacement pin goes back into the same slot.
        iDBObject*& object = pins[random() % pins.size()];
        const char* const name = random() % 4 ? "A" : "A_(2)";
        const auto numbered = [&](int number) { return FormattedString("%s_(%d)", name, number); };
        int lowest = 1;
        // The expected number comes from trying 1, 2, 3 and so on. A number borne by the object
        // itself counts as free for it: if others have A_(1) and A_(2) and it has A_(3), the
        // answer is 3.
        while (const iDBObject* bearer = design->GetByName(&pin, numbered(lowest).c_str())) {
            if (bearer == object)
                break;
            ++lowest;
        }
        ASSERT_EQ(lowest, object->GetFreeNumber(name)) << step;

        // In the last 199 of each 2000 steps pins are only replaced, so taken numbers become free
        // in large amounts before they fill up again.
        const bool areGoing = step % 2000 > 1800;
        if (areGoing || random() % 10 == 0) {
            object->Delete();
            // None of these is a numbered A: leading zero, no digits, sign, trailing letter, no
            // end, or another name. None may take a number away.
            object = AddPin(std::array{"A_(01)", "A_()", "A_(-1)", "A_(1x)", "A_(", "B_(1)"}[random() % 6]);
        } else {
            // One time in ten the number is any from 0 to 99, which leaves gaps and makes
            // duplicates.
            object->SetProp(&pinName, numbered(random() % 10 ? lowest : int(random() % 100)));
        }
    }
}

} // namespace qor_ns::SDBAIF
