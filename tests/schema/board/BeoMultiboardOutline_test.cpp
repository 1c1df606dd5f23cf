/*
 * Checks that ending the update of a multiboard outline throws an exception, and that the outline
 * stays current and usable all the same.
 */
#include "platform/utility/exception.h"
#include "schema/board/BeoBendArea.h"
#include "schema/board/BeoMultiboardOutline.h"
#include "tests/schema/client.h"

using namespace client;

TEST(BeoMultiboardOutline, ThrowsAtItsEndAndStaysCurrent)
{
    constexpr auto Outline = Uid<DVQ_BeoMultiboardOutline>;
    Design design;
    design.Receive({Uid<DVQ_BeoBendArea>(1), {Parent(Outline(1))}});
    // Outline 1 already exists through the relation of the bend area, while outline 2 is first
    // heard of here; both must behave alike.
    for (const int id : {1, 2}) {
        EXPECT_EQ(0, design.OnModifyObject(Outline(id)));
        Child(Uid<DVQ_BeoBendArea>(1))(design);
        std::string thrown;
        EXPECT_EQ("", LogOf([&] {
                      try {
                          design.OnEndObjectUpdate();
                      } catch (const qor_ns::SYS_Exception& exception) {
                          thrown = exception.what();
                      }
                  }));
        EXPECT_EQ("RIGIDFLEXDESIGN", thrown);
        // The exception must not close the object: a name sent afterwards is still accepted.
        EXPECT_EQ(0, Name("Flex")(design));
        EXPECT_EQ("Flex", design.Get<DVQ_BeoMultiboardOutline>(id).GetName());
        EXPECT_EQ(1, design.Get<DVQ_BeoMultiboardOutline>(id).GetBeoBendAreaCount());
    }

    design.SetThisClientId(5);
    design.OnStartCommand(0, 7);
    // After the start of this command no outline is current, so the same call returns 2 and
    // doesn't throw.
    EXPECT_EQ(2, design.OnEndObjectUpdate());
}
