/*
 * Messages go to a sink function or to a file, and the tests check that they arrive complete, in
 * order and only while the log is started. The log belongs to no object, so the fixture stops it
 * after each test.
 */
#include "platform/core/log.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <vector>

using namespace qor_ns;

namespace {

class Log : public testing::Test {
protected:
    // The sinks capture the fixture and must not outlive it.
    void TearDown() override { DBG::StopLog(); }

    std::vector<std::string> lines;
};

} // namespace

TEST_F(Log, GivesEachLineToTheSinkWhileItIsStarted)
{
    const std::string longName(100000, 'x');
    DBG::LogMessage("nobody listens");
    EXPECT_FALSE(DBG::LoggingStarted());
    DBG::StartLog([this](const char* line) { lines.push_back(line); });
    EXPECT_TRUE(DBG::LoggingStarted());
    // The argument contains %s itself, which must not be read as a format again.
    DBG::LogMessage("  Name -> '%s'", "100%s");
    DBG::LogMessage("%s", longName.c_str());
    DBG::StopLog();
    EXPECT_FALSE(DBG::LoggingStarted());
    DBG::LogMessage("nobody listens any more");
    EXPECT_EQ((std::vector<std::string>{"  Name -> '100%s'", longName}), lines);
}

TEST_F(Log, CanBeStoppedByItsSink)
{
    DBG::StartLog([this](const char* line) {
        DBG::StopLog();
        DBG::LogMessage("dropped");
        // The sink and its line are still in use after StopLog has returned.
        lines.push_back(line);
    });
    DBG::LogMessage("first");
    DBG::LogMessage("second");
    EXPECT_EQ(std::vector<std::string>{"first"}, lines);
}

TEST_F(Log, WritesEachLineToTheFileAtOnce)
{
    const std::string path = testing::TempDir() + "log_test.txt";
    std::ofstream(path) << "before\n";
    ASSERT_TRUE(DBG::StartLog(path));
    DBG::LogMessage("%d", 17);
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    EXPECT_EQ("before\n17\n", text.str());
    // A folder can't be opened as a log file, and the failure leaves logging started.
    EXPECT_FALSE(DBG::StartLog(testing::TempDir()));
    EXPECT_TRUE(DBG::LoggingStarted());
}
