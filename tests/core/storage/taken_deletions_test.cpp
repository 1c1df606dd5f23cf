// Deletions of what clients take away, too, and of what ends with the session.

#include "schema/board/BeoNet.h"
#include "schema/commands/CoSelect.h"
#include "schema/constraints/CsoAttribute.h"
#include "schema/constraints/CsoConstraint.h"
#include "schema/constraints/CsoLayerRule.h"
#include "schema/general/GoAttribute.h"
#include "schema/general/GoObjectReference.h"
#include "schema/verification/GoResultData.h"
#include "tests/core/sessions.h"

using namespace client;

namespace {

// The attribute belongs to net a at first. Each case then varies its name, owner or UID.
const DVQ_UID a = Uid<DVQ_BeoNet>(1), b = Uid<DVQ_BeoNet>(2), width = Uid<DVQ_GoAttribute>(3);

const Sessions::Board Nets = {{a, {Name("A")}}, {b, {Name("B")}}};

} // namespace

TEST(TakenDeletions, CountFromTheNextSessionOn)
{
    // Each case has the object that the client takes away, what it sends instead, and whether that
    // survives the user's earlier deletion. "Drawn again" has the old name and owner under UID 4:
    // known by its path it is still the deleted one, known by lasting UIDs it is a new one and
    // stays.
    const struct {
        const char* what;
        DVQ_UID taken;
        Update sent;                    // under the free UID
        bool isKeptByPath, isKeptByUID; // if UIDs last
    } cases[] = {
        {"the same", width, {width, {Name("Width"), Parent(a)}}, false, false},
        {"the same drawn again", width, {Uid<DVQ_GoAttribute>(4), {Name("Width"), Parent(a)}}, false, true},
        {"another name", width, {width, {Name("Length"), Parent(a)}}, true, true},
        {"another owner", width, {width, {Name("Width"), Parent(b)}}, true, true},
        {"elsewhere before", a, {width, {Name("Width"), Parent(b)}}, true, true},
    };
    for (const bool areLasting : {false, true})
        for (const auto& [what, taken, sent, isKeptByPath, isKeptByUID] : cases) {
            const bool isKept = areLasting ? isKeptByUID : isKeptByPath;
            SCOPED_TRACE(std::string(what) + (areLasting ? ", lasting UIDs" : ""));
            Sessions sessions(areLasting);
            sessions.Begin(Nets);
            sessions.Receive({{width, {Name("Width"), Parent(a)}}});
            sessions.design->Get<DVQ_GoAttribute>(3).Delete();
            // If the owner goes, the attribute is sent under its other net beforehand. Otherwise
            // the replacement follows the deletion, as its UID must be free.
            if (taken == a)
                sessions.Receive({sent});
            sessions.design->OnDeleteObject(taken);
            if (taken != a)
                sessions.Receive({sent});
            sessions.design->OnEndLoad();
            // In the running session the new object is there in all cases. The deletion is applied
            // from the next session on.
            EXPECT_TRUE(sessions.design->Get<DVQ_GoAttribute>(sent.object.id).IsValid());
            // What the client has from now on: the replacement and the nets it hasn't taken away.
            Sessions::Board board = {sent};
            for (const Update& net : Nets)
                if (net.object != taken)
                    board.push_back(net);
            // The second round shows that a deletion is saved again by a session that has merely
            // read it.
            for (int session = 0; session < 2; ++session) {
                sessions.Save();
                EXPECT_EQ(isKept, sessions.Begin(board).Get<DVQ_GoAttribute>(sent.object.id).IsValid());
                // Leaves out one object at a time for a load and sends everything again, which
                // must neither bring back what was deleted nor delete what was kept. In the last
                // case net a is no longer on the board, so its deletion concerns nothing that is
                // there.
                for (const DVQ_UID missing : {sent.object, b, a}) {
                    sessions.design->OnDeleteObject(missing);
                    sessions.design->OnEndLoad();
                    sessions.Receive(board);
                    EXPECT_EQ(isKept, sessions.design->Get<DVQ_GoAttribute>(sent.object.id).IsValid())
                        << missing.type << " was missing for a load";
                }
            }
        }
}

TEST(PassingDeletions, AreNoDecisions)
{
    const DVQ_UID command = Uid<DVQ_CoSelect>(1), result = Uid<DVQ_GoResultData>(1), rule = Uid<DVQ_CsoLayerRule>(1),
                  constraint = Uid<DVQ_CsoConstraint>(1);
    // In each board the first object owns the next, and in the last one the constraint owns an
    // attribute in turn.
    const Sessions::Board boards[] = {
        {{command}, {Uid<DVQ_GoObjectReference>(1), {Name("R1"), Parent(command)}}},
        {{result}, {Uid<DVQ_GoAttribute>(1), {Name("Gap"), Parent(result)}}},
        {{rule},
         {constraint, {Name("Width"), Parent(rule)}},
         {Uid<DVQ_CsoAttribute>(1),
          {Calling(&DVQ_InputInterface::OnSetAttributeString, std::int16_t(3000), "Unit"), Parent(constraint)}}},
    };
    for (const bool areLasting : {false, true})
        for (const bool isOwnerFirst : {false, true})
            for (const Sessions::Board& board : boards) {
                // The owner goes first or last. Even when it goes first, its parts must still be
                // found afterwards, each to be deleted by itself.
                Sessions::Board deleted = board;
                if (!isOwnerFirst)
                    std::ranges::reverse(deleted);
                Sessions sessions(areLasting);
                for (int session = 0; session < 2; ++session) {
                    sessions.Begin();
                    sessions.Receive(board);
                    for (const Update& update : deleted) {
                        sdb::iDBObject* const sent = sessions.design->Find(update.object);
                        ASSERT_TRUE(sent) << update.object.type << ", session " << session;
                        sent->Delete();
                    }
                    // The saved text as a whole must not mention a deletion, in the first session
                    // or in the second.
                    EXPECT_EQ(std::string::npos, sessions.Save().find("deleted"));
                }
            }
}
