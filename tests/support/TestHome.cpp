#include "tests/support/TestHome.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <unistd.h>

static std::string s_folder;

TestHome::TestHome() {
    std::string pattern = (std::filesystem::temp_directory_path() / "ravolt-test-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("no folder for the test: " + pattern);
    s_folder = pattern + "/";
    setenv("RAVOLT_HOME", pattern.c_str(), 1);
    setenv("RAVOLT_NO_CARDS", "1", 1); // else the search for servers would broadcast into the machine's network
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
}

TestHome::~TestHome() {
    std::error_code ignored;
    std::filesystem::remove_all(s_folder, ignored);
}

const std::string& TestHome::Folder() { return s_folder; }
