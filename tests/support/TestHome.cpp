#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <unistd.h>

static std::string s_folder;

// What a test has stored must not reach the next one of the same process. The folders stay, and `run` keeps what still runs.
class EmptiesHome : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override {
        namespace fs = std::filesystem;
        std::error_code ignored;
        for (const char* folder : {"program", "registry", "windows", "drive_c", "temp", "desktop", "reports", "appdata/local",
                                   "appdata/roaming", "appdata/common"}) {
            std::vector<fs::path> stored;
            for (const fs::directory_entry& entry : fs::directory_iterator(s_folder + folder, ignored)) stored.push_back(entry.path());
            for (const fs::path& path : stored) fs::remove_all(path, ignored);
        }
    }
};

TestHome::TestHome() {
    std::string pattern = (std::filesystem::temp_directory_path() / "ravolt-test-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("no folder for the test: " + pattern);
    s_folder = pattern + "/";
    testing::UnitTest::GetInstance()->listeners().Append(new EmptiesHome); // which owns it
    setenv("RAVOLT_HOME", pattern.c_str(), 1);
    setenv("RAVOLT_NO_CARDS", "1", 1); // else the search for servers would broadcast into the machine's network
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
}

TestHome::~TestHome() {
    std::error_code ignored;
    std::filesystem::remove_all(s_folder, ignored);
}

const std::string& TestHome::Folder() { return s_folder; }
