// Commands that the host obeys and deletes, with the references to what they are about.

#include "schema/board/BeoNet.h"
#include "schema/commands/CoSelect.h"
#include "schema/general/GoObjectReference.h"
#include "tests/core/sessions.h"

using namespace client;

// The host deletes each command and its references once it has obeyed, either through their
// handles or by UID on the design. Nothing of them may stay in the design or in what a session
// saves.
TEST(Commands, ThatTheHostHasDeletedAreNoDecisions)
{
    const auto select = [](Design& design, std::int64_t uid) {
        design.Receive({Uid<DVQ_CoSelect>(uid)});
        design.Receive({Uid<DVQ_GoObjectReference>(uid),
                        {Calling(&DVQ_InputInterface::OnSetAttributeUID, std::int16_t(6), Uid<DVQ_BeoNet>(1)),
                         Parent(Uid<DVQ_CoSelect>(uid))}});
    };
    // Answers how many objects the command names.
    const auto obey = [](Design& design, bool withHandles) {
        DVQ_CoSelect command;
        command.GetFirst(&design);
        int count = 0;
        // The reference is invalidated before the next search, as the object it stood for is
        // deleted by then.
        for (DVQ_GoObjectReference reference; command.GetNextGoObjectReference(&reference); reference.Invalidate()) {
            ++count;
            std::int64_t uid = -1;
            reference.GetUID(uid);
            withHandles ? reference.Delete() : void(design.OnDeleteObject(Uid<DVQ_GoObjectReference>(uid)));
        }
        command.Delete();
        return count;
    };
    for (const bool withHandles : {true, false}) {
        Sessions sessions(true);
        sessions.Begin();
        const std::string nothing = sessions.Save();
        // Commands are obeyed before their load ends, after it, and then before it again, with a
        // new Begin between the rounds.
        for (const bool isAtOnce : {true, false, true}) {
            for (int uid = 1; uid <= 3; ++uid) {
                select(*sessions.design, uid);
                if (!isAtOnce)
                    sessions.design->OnEndLoad();
                EXPECT_EQ(1, obey(*sessions.design, withHandles)) << uid;
            }
            EXPECT_EQ(0, DVQ_GoObjectReference::GetCount(sessions.design.get()));
            // Compared with a save from before the first command.
            EXPECT_EQ(nothing, sessions.Save());
            sessions.Begin();
        }
    }
}
