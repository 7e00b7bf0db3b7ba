#include "quillmod/tables/TableFileWatcher.h"

#include "platform/core/include/Clock.h"
#include "quillmod/tests/TableFolder.h"

#include <gtest/gtest.h>

#include <atomic>

namespace {

class Watcher : public testing::Test {
protected:
    auto Count() {
        return [this](const std::string& path) {
            m_path = path;
            ++m_calls;
            m_called.Set();
        };
    }
    bool WaitForCall() { return m_called.Wait(5000); }
    static void SetAge(const std::string& path, int seconds) {
        FileStatusInfo status;
        FileStatus(path, status);
        FileStatusInfo times;
        times.write = status.write - seconds;
        SetFileTimes(path, times);
    }
    const TableFolder m_folder;
    CEvent m_called;
    std::atomic<int> m_calls = 0;
    std::string m_path;
};

TEST_F(Watcher, TellsWhenItsFileIsNewer) {
    const std::string path = m_folder.Write("a.tab", "1");
    SetAge(path, 100);
    TableFileWatcher watcher(path, 0, Count());
    m_folder.Write("b.tab", "other");
    SetAge(path, 100); // back in time
    m_folder.Write("a.tab", "2");
    EXPECT_TRUE(WaitForCall());
    watcher.Stop();
    EXPECT_EQ(m_path, path);
    EXPECT_EQ(m_calls, 1);
    m_folder.Write("a.tab", "3");
    EXPECT_EQ(m_calls, 1);
}

TEST_F(Watcher, TellsOfAFileThatComesIntoBeing) {
    TableFileWatcher watcher(TableFolder::Path() + "new.tab", 0, Count());
    m_folder.Write("new.tab", "1");
    EXPECT_TRUE(WaitForCall());
}

TEST_F(Watcher, EndsAtOnceWhateverItWaitsFor) {
    const uint64_t begun = TickCount64();
    TableFileWatcher("", 0, Count()).Stop();
    TableFileWatcher("alone", 0, Count()).Stop();
    {
        TableFileWatcher watcher(m_folder.Write("a.tab", "1"), 1000, Count());
        SetAge(TableFolder::Path() + "a.tab", -100);
        Sleep(20); // mostly it has seen the change by now, and gives the writer his second
    }
    EXPECT_LT(TickCount64() - begun, 5000u);
    EXPECT_EQ(m_calls, 0);
}

} // namespace
