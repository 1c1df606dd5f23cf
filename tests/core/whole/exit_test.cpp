#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "tests/core/whole/small_board.h"
#include "tests/folder.h"

#include <iostream>

using namespace qor_ns;

namespace {

// Everything that a host does with a design.
std::int64_t WorkWith(client::Design& design)
{
    const Folder folder;
    design.Clear();
    design.OnStartLoad();
    for (const client::Update& update : SmallBoard())
        design.Receive(update);
    design.OnEndLoad();

    SCL::cStorageTree saved, loaded;
    design.Save(saved.GetRoot(), false);
    if (!saved.Save(folder / "board.xml") || !loaded.Load(folder / "board.xml"))
        return -1;
    design.Load(loaded.GetRoot());

    DVQ_BeoComponent component;
    component.GetFirst(&design);
    SYS_Box box;
    component.GetExtents(&box);
    component.Delete();
    return std::int64_t(DVQ_BeoNet::GetPropList()->GetChildren().size()) + design.GetCount(component.GetTypeId());
}

struct Application {
    ~Application() { std::cerr << "worked " << (WorkWith(design) == answer ? "as before" : "otherwise"); }

    client::Design design;
    std::int64_t answer = 0;
};

} // namespace

// In a process of its own, in which the application is older than all that the library makes on first use.
TEST(EndOfAProgramDeathTest, StillLetsAnApplicationWork)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [] {
        static Application application;
        application.answer = WorkWith(application.design);
        std::exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "worked as before");
}
