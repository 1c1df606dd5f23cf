/*
 * Tests how a database takes the callbacks of DVQ_InputInterface and hands them to a loader for
 * the type of the current object. Intake replaces the loaders with scribes, which turn each call
 * into text in one shared string; Callbacks pairs each call with the text expected for it, and
 * TakeNotes reads and empties the string between checks. The later tests use client::Design
 * instead, with listeners that send, change or throw in the middle of an update. Throughout, an
 * object has to be named before its attributes can reach a loader.
 */
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/common/any_handle.h"
#include "tests/schema/client.h"

#include <functional>
#include <gtest/gtest.h>
#include <span>
#include <sstream>

namespace {

// Differs from the 0 and 2 that the tests expect where no loader is asked, so this answer shows
// that a call went through to a scribe.
constexpr int LoadersAnswer = 7;

// Writes down what it receives.
class Scribe : public DVQ_InputInterface {
public:
    explicit Scribe(std::string& notes) : m_notes(notes) {}

    // The tests expect 0 for transactions and commands and no note of them, so a note from these
    // four would show up as a failure.
    int OnStartTransaction(std::uint16_t) override { return Note("start transaction"); }
    int OnEndTransaction(std::uint16_t) override { return Note("end transaction"); }
    int OnStartCommand(std::int16_t, std::uint16_t) override { return Note("start command"); }
    int OnEndCommand() override { return Note("end command"); }
    // The type is written before the id, though a DVQ_UID is initialised with the id first: {-8,
    // 2039} becomes "add 2039 -8;".
    int OnAddObject(DVQ_UID uid) override { return Note("add", uid.type, uid.id); }
    int OnDeleteObject(DVQ_UID uid) override { return Note("delete", uid.type, uid.id); }
    int OnModifyObject(DVQ_UID uid) override { return Note("modify", uid.type, uid.id); }
    int OnEndObjectUpdate() override { return Note("end"); }
    int OnSetAttributeChar(std::int16_t code, char value) override { return Note("char", code, value); }
    int OnSetAttributeShort(std::int16_t code, std::int16_t value) override { return Note("short", code, value); }
    int OnSetAttributeLong(std::int16_t code, std::int32_t value) override { return Note("long", code, value); }
    int OnSetAttributeString(std::int16_t code, const char* value) override { return Note("text", code, value); }
    int OnSetAttributeDouble(std::int16_t code, double value) override { return Note("double", code, value); }
    int OnSetAttributePoint(std::int16_t code, DVQ_Point value) override
    {
        return Note("point", code, value.x, value.y);
    }
    int OnSetAttributeDateTime(std::int16_t code, const char* value) override { return Note("time", code, value); }
    int OnSetAttributeBool(std::int16_t code, bool value) override { return Note("bool", code, value); }
    int OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value) override
    {
        return Note("measure", code, value.value);
    }
    int OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value) override
    {
        return Note("dmeasure", code, value.value);
    }
    int OnSetAttributeAngle(std::int16_t code, DVQ_Angle value) override { return Note("angle", code, value.value); }
    int OnSetAttributeUID(std::int16_t code, DVQ_UID value) override { return Note("uid", code, value.type, value.id); }
    int OnDeleteAttribute(std::int16_t code) override { return Note("delete attribute", code); }
    int OnAddChildRelation(DVQ_UID uid) override { return Note("child", uid.type, uid.id); }
    int OnAddStrongChildRelation(DVQ_UID uid) override { return Note("strong child", uid.type, uid.id); }
    int OnAddParentRelation(DVQ_UID uid) override { return Note("parent", uid.type, uid.id); }
    int OnAddStrongParentRelation(DVQ_UID uid) override { return Note("strong parent", uid.type, uid.id); }
    int OnDeleteRelation(DVQ_UID uid) override { return Note("delete relation", uid.type, uid.id); }
    // Writes whether there is a geometry, as 1 or 0, since an address would differ from run to
    // run.
    int OnAddGeometry(DVQ_Geometry* geometry) override { return Note("geometry", geometry != nullptr); }
    int OnDeleteGeometry() override { return Note("delete geometry"); }

private:
    template <class... Values> int Note(const char* what, const Values&... values)
    {
        std::ostringstream note;
        note << what;
        ((note << ' ' << values), ...);
        m_notes += note.str() + ';';
        return LoadersAnswer;
    }

    // Belongs to the intake and is shared by its scribes, so the notes keep the order of calls
    // across changes of loader.
    std::string& m_notes;
};

// Has scribes in place of the loaders, for the types below 3000.
class Intake : public DVQ_Database {
public:
    Intake() : DVQ_Database(qor_ns::SDBAIF::CreateDatabase().get()) {}

    std::string TakeNotes() { return std::exchange(m_notes, ""); }
    std::vector<int> loaders; // by type code, in the order in which they were asked for

private:
    std::unique_ptr<Loader> MakeLoader(std::int16_t typeCode) override
    {
        // Noted before the type is judged, so the list also has the requests that are answered
        // with null, such as those for 3001.
        loaders.push_back(typeCode);
        return typeCode < 3000 ? std::make_unique<Scribe>(m_notes) : nullptr;
    }

    std::string m_notes;
};

struct Callback {
    std::function<int(DVQ_InputInterface&)> send;
    std::string received;
};

// Does its work at the next event about an object of the type.
class Once : public qor_ns::SCL::tListener<qor_ns::SCL::iListener> {
public:
    // Listens from its construction on, so events that came earlier don't use up its one call.
    Once(SDB_Database& design, const sdb::TypeFacts& type, std::function<void()> work) : m_work(std::move(work))
    {
        design.AddListener(this, type.id);
    }
    void OnEvent(int, void*, void*) override
    {
        // Comes before the work, because the work may cause events about the same type and would
        // otherwise be called again from within itself. It also holds when the work throws.
        Disconnect();
        m_work();
    }

private:
    std::function<void()> m_work;
};

// Lengths are sent in units ten times finer than those received. The first three entries name an
// object and so provide the loader for the rest; a test that must not name a new object skips
// exactly these three, so they have to stay in front.
const std::vector<Callback>& Callbacks()
{
    static const std::vector<Callback> callbacks{
        {[](auto& to) {
             return to.OnAddObject({-8, 2039});
         },
         "add 2039 -8;"},
        {[](auto& to) {
             return to.OnDeleteObject({8, 2039});
         },
         "delete 2039 8;"},
        {[](auto& to) {
             return to.OnModifyObject({8, 2039});
         },
         "modify 2039 8;"},
        {[](auto& to) { return to.OnSetAttributeChar(1, 'a'); }, "char 1 a;"},
        {[](auto& to) { return to.OnSetAttributeShort(2, -15); }, "short 2 -15;"},
        {[](auto& to) { return to.OnSetAttributeLong(3, 15); }, "long 3 15;"},
        {[](auto& to) { return to.OnSetAttributeString(4, "A1"); }, "text 4 A1;"},
        {[](auto& to) { return to.OnSetAttributeDouble(5, 1.5); }, "double 5 1.5;"},
        {[](auto& to) {
             // 25 / 10 is 2.5, which becomes 3, and -25 becomes -3: halves go away from zero.
             return to.OnSetAttributePoint(6, {25, -25});
         },
         "point 6 3 -3;"},
        {[](auto& to) { return to.OnSetAttributeDateTime(7, "noon"); }, "time 7 noon;"},
        {[](auto& to) { return to.OnSetAttributeBool(8, true); }, "bool 8 1;"},
        {[](auto& to) { return to.OnSetAttributeMeasure(9, 15); }, "measure 9 2;"},
        {[](auto& to) { return to.OnSetAttributeMeasure(9, -14); }, "measure 9 -1;"},
        {[](auto& to) { return to.OnSetAttributeDMeasure(10, 25.0); }, "dmeasure 10 2.5;"},
        {[](auto& to) { return to.OnSetAttributeAngle(11, 900000); }, "angle 11 900000;"},
        {[](auto& to) {
             return to.OnSetAttributeUID(12, {15, 2032});
         },
         "uid 12 2032 15;"},
        {[](auto& to) { return to.OnDeleteAttribute(13); }, "delete attribute 13;"},
        {[](auto& to) {
             return to.OnAddChildRelation({1, 2036});
         },
         "child 2036 1;"},
        {[](auto& to) {
             return to.OnAddStrongChildRelation({2, 2036});
         },
         "strong child 2036 2;"},
        {[](auto& to) {
             return to.OnAddParentRelation({3, 2032});
         },
         "parent 2032 3;"},
        {[](auto& to) {
             return to.OnAddStrongParentRelation({4, 2032});
         },
         "strong parent 2032 4;"},
        {[](auto& to) {
             return to.OnDeleteRelation({5, 2032});
         },
         "delete relation 2032 5;"},
        {[](auto& to) { return to.OnAddGeometry(nullptr); }, "geometry 0;"},
        {[](auto& to) { return to.OnDeleteGeometry(); }, "delete geometry;"},
        {[](auto& to) { return to.OnEndObjectUpdate(); }, "end;"},
    };
    return callbacks;
}

} // namespace

// Each call must return the scribe's answer and leave exactly one note. TakeNotes empties the
// string, so an extra note from one call can't hide in the check of the next.
TEST(ExchangeIntake, GivesTheLoaderEveryCallbackInUnitsOfTheDatabase)
{
    Intake intake;
    for (const Callback& callback : Callbacks()) {
        EXPECT_EQ(LoadersAnswer, callback.send(intake)) << callback.received;
        EXPECT_EQ(callback.received, intake.TakeNotes());
    }
}

TEST(ExchangeIntake, RoundsLengthsHalfAwayFromZero)
{
    // Pairs of the length sent and the length received. At the ends of the range 2147483647 / 10
    // is 214748364.7 and rounds up to 214748365; adding 5 before the division would overflow 32
    // bits.
    const std::pair<std::int32_t, int> cases[] = {
        {0, 0},
        {4, 0},
        {5, 1},
        {14, 1},
        {15, 2},
        {25, 3},
        {-4, 0},
        {-5, -1},
        {-14, -1},
        {-15, -2},
        {-25, -3},
        {INT32_MAX, 214748365},
        {INT32_MIN, -214748365},
    };
    Intake intake;
    // Without an object there would be no loader to receive the lengths. The note about it is
    // dropped.
    intake.OnAddObject({1, 2039});
    intake.TakeNotes();
    for (const auto& [sent, received] : cases) {
        intake.OnSetAttributeMeasure(1, sent);
        // The same length is sent as x and then as y, next to a 70 that must arrive as 7, so that
        // a mix-up of the coordinates is noticed.
        intake.OnSetAttributePoint(2, {sent, 70});
        intake.OnSetAttributePoint(3, {70, sent});
        const std::string length = std::to_string(received);
        EXPECT_EQ("measure 1 " + length + ";point 2 " + length + " 7;point 3 7 " + length + ";", intake.TakeNotes());
    }
}

TEST(ExchangeIntake, RefusesOnlyWhatOtherClientsCommand)
{
    struct {
        std::uint16_t thisClient, commandClient;
        // A call is refused only if both numbers are other than 0 and differ, as 5 and 7 do.
        bool isTaken;
    } const cases[] = {{0, 7, true}, {5, 0, true}, {5, 5, true}, {5, 7, false}};

    for (const auto& [thisClient, commandClient, isTaken] : cases) {
        Intake intake;
        intake.OnAddObject({1, 2032});
        intake.TakeNotes();

        EXPECT_EQ(0, intake.OnStartTransaction(9));
        EXPECT_EQ(0, intake.OnStartCommand(1, commandClient));
        // Set after the command has started: the numbers are compared when a callback comes, not
        // when the command begins.
        intake.SetThisClientId(thisClient);
        for (const Callback& callback : Callbacks()) {
            EXPECT_EQ(isTaken ? LoadersAnswer : 2, callback.send(intake)) << thisClient << " " << callback.received;
            EXPECT_EQ(isTaken ? callback.received : "", intake.TakeNotes()) << thisClient;
        }
        // One loader was asked for by the object of type 2032 above. The callbacks bring type 2039
        // and a second loader, but a refused callback must not ask for any.
        EXPECT_EQ(isTaken ? 2 : 1, intake.loaders.size());

        EXPECT_EQ(0, intake.OnEndCommand());
        // Once the command is over, calls reach a loader again, even where all calls within it
        // were refused.
        EXPECT_EQ(LoadersAnswer, intake.OnEndObjectUpdate());
        // This is the client of the transaction; the number given with the command doesn't change
        // it.
        EXPECT_EQ(9, intake.GetOtherClientId());
        EXPECT_EQ(0, intake.OnEndTransaction(9));
        EXPECT_EQ(0, intake.GetOtherClientId());
    }
}

TEST(ExchangeIntake, GoesOnWithItsObjectAfterAnotherClientsCommand)
{
    Intake intake;
    intake.SetThisClientId(5);
    intake.OnAddObject({1, 2032});
    intake.TakeNotes();

    // Commands don't nest: the last start counts, and the first end.
    for (const auto& [client, answer] :
         {std::pair{7, 2}, {5, LoadersAnswer}, {5 + 256, 2}, {0, LoadersAnswer}, {65535, 2}}) {
        EXPECT_EQ(0, intake.OnStartCommand(1, std::uint16_t(client)));
        EXPECT_EQ(answer, intake.OnDeleteGeometry()) << client;
    }
    // Client 65535 was the last to start a command, so this is refused and the object of type 2032
    // remains the current one.
    EXPECT_EQ(2, intake.OnAddObject({1, 2039}));
    EXPECT_EQ(0, intake.OnEndCommand());
    EXPECT_EQ(0, intake.OnStartTransaction(7));
    // The end carries another number than the start. After it and the start of a load no other
    // client is left, and the object goes on all the same.
    EXPECT_EQ(0, intake.OnEndTransaction(8));
    EXPECT_EQ(0, intake.OnStartLoad());
    EXPECT_EQ(0, intake.GetOtherClientId());

    EXPECT_EQ(LoadersAnswer, intake.OnEndObjectUpdate());
    EXPECT_EQ("delete geometry;delete geometry;end;", intake.TakeNotes());
    EXPECT_EQ(std::vector{2032}, intake.loaders);
}

TEST(ExchangeIntake, WithoutALoaderIgnoresAllThatItDoesNotRefuse)
{
    // The refusal comes before the look for a loader: client 7 gets 2, although client 5 gets 0
    // for the same calls.
    for (const auto& [commandClient, answer] : {std::pair{5, 0}, {7, 2}}) {
        Intake intake;
        intake.SetThisClientId(5);
        intake.OnAddObject({1, 2039});
        // Type 3001 has no loader. The one of the object before must not get the calls that
        // follow.
        intake.OnAddObject({1, 3001});
        intake.TakeNotes();
        intake.OnStartCommand(1, std::uint16_t(commandClient));
        for (const Callback& callback : std::span(Callbacks()).subspan(3)) // those that name no new object
            EXPECT_EQ(answer, callback.send(intake)) << callback.received;
        EXPECT_EQ("", intake.TakeNotes());
    }
}

TEST(ExchangeIntake, HasOneLoaderForObjectsOfOneTypeInARow)
{
    Intake intake;
    EXPECT_EQ(0, intake.OnEndObjectUpdate()); // nothing has begun
    // An empty UID asks for no loader, as the list at the end of the test begins with 2039.
    EXPECT_EQ(0, intake.OnAddObject(DVQ_UID()));

    for (const std::int16_t typeCode : {2039, 2039, 2032, 2039, 3001, 3001, 2039}) {
        const int answer = typeCode < 3000 ? LoadersAnswer : 0;
        EXPECT_EQ(answer, intake.OnModifyObject({1, typeCode})) << typeCode;
        EXPECT_EQ(answer, intake.OnSetAttributeLong(1, 1)) << typeCode;
    }
    // Seven objects make five requests. The second 3001 in a row causes none, so the lack of a
    // loader is remembered too, while 2039 is asked for anew after each other type.
    EXPECT_EQ((std::vector{2039, 2032, 2039, 3001, 2039}), intake.loaders);
}

// The updates are nested: moving pin 1 deletes net 2, and that deletion sends two more objects.
// Only then does the outer update go on with the name, which must still reach pin 1.
TEST(ExchangeIntake, GoesOnWithItsObjectAfterListenersHaveSentOthers)
{
    using namespace client;
    const auto position = DVQ_BeoPin::Facts.CodeOf("Position");
    const Call move = Calling(&DVQ_InputInterface::OnSetAttributePoint, position, DVQ_Point(10, 20));

    // The object sent in between has the type of the pin, the type of the net or a type without
    // objects here, so that the loader in use is kept, changed or missing.
    for (const DVQ_UID other : {Uid<DVQ_BeoPin>(3), Uid<DVQ_BeoNet>(3), DVQ_UID(3, 3001)}) {
        SCOPED_TRACE(other.type);
        Design design;
        // The net has to be there before the listeners are, or its creation would use up the one
        // that waits for the deletion.
        design.Receive({Uid<DVQ_BeoNet>(2)});
        Once ofTheMove(design, DVQ_BeoPin::Facts, [&] { EXPECT_EQ(0, design.OnDeleteObject(Uid<DVQ_BeoNet>(2))); });
        Once ofTheDeletion(design, DVQ_BeoNet::Facts, [&] {
            design.Receive({other, {Name("other")}});
            design.Receive({Uid<DVQ_BeoNet>(4), {Name("last")}});
        });
        design.Receive({Uid<DVQ_BeoPin>(1), {move, Name("moved")}});

        EXPECT_EQ("moved", design.Get<SDB_BeoPin>(1).GetShortName());
        EXPECT_FALSE(design.Get<DVQ_BeoNet>(2).IsValid());
        // At most one of the two objects with id 3 exists, so the joined names give the name of
        // that one, or nothing for type 3001.
        EXPECT_EQ(other.type == 3001 ? "" : "other",
                  design.Get<SDB_BeoPin>(3).GetShortName() + design.Get<DVQ_BeoNet>(3).GetName());
        EXPECT_EQ("last", design.Get<DVQ_BeoNet>(4).GetName());
    }
}

TEST(ExchangeIntake, GoesOnWithItsObjectAfterAListenerHasThrown)
{
    using namespace client;
    Design design;
    Once listener(design, DVQ_BeoPin::Facts, [&] {
        // Makes net 1 the current object just before the exception leaves the callback. The name
        // sent afterwards must still go to pin 1.
        design.OnAddObject(Uid<DVQ_BeoNet>(1));
        throw std::runtime_error("the host gives up");
    });
    design.OnAddObject(Uid<DVQ_BeoPin>(1));
    EXPECT_THROW(design.OnSetAttributePoint(DVQ_BeoPin::Facts.CodeOf("Position"), {10, 20}), std::runtime_error);
    EXPECT_EQ(0, Name("moved")(design));
    EXPECT_EQ("moved", design.Get<SDB_BeoPin>(1).GetShortName());
}

TEST(ExchangeIntake, ModifiesNothingButWhatListenersDo)
{
    using namespace client;
    Design design;
    // The first event about a pin changes the net on the host's side, in the middle of what the
    // client sends.
    Once listener(design, DVQ_BeoPin::Facts, [&] { design.Get<DVQ_BeoNet>(1).SetVoltage(5); });
    design.Receive({Uid<DVQ_BeoNet>(1), {Name("CLK")}});
    const auto position = DVQ_BeoPin::Facts.CodeOf("Position");
    design.Receive({Uid<DVQ_BeoPin>(1),
                    {Name("1"), Parent(Uid<DVQ_BeoNet>(1)), Parent(Uid<DVQ_BeoComponent>(1)),
                     Calling(&DVQ_InputInterface::OnSetAttributePoint, position, DVQ_Point(10, 20))}});
    design.OnEndLoad();
    for (const sdb::TypeFacts* type : sdb::AllTypes)
        for (sdb::AnyHandle object(*type, nullptr); object.GetNext(&design);)
            EXPECT_EQ(type == &DVQ_BeoNet::Facts && object.GetName() == "CLK", object.IsModified())
                << object.GetLogString();
    EXPECT_TRUE(design.Get<DVQ_BeoNet>(1).IsModified(&SchemaIds::DBUID_BeoNet_Voltage));
}

TEST(ExchangeIntake, KnowsTheOwnedTypes)
{
    Intake intake;
    intake.SetOwnedType(2029);
    EXPECT_TRUE(intake.IsOwnedType(2029));
    EXPECT_FALSE(intake.IsOwnedType(2024));
}
