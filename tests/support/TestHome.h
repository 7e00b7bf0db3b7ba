// A suite folder for one test process, gone with it. Each test finds it empty.
#pragma once
#include <string>

class TestHome {
public:
    TestHome();
    ~TestHome();
    TestHome(const TestHome&) = delete;
    TestHome& operator=(const TestHome&) = delete;

    static const std::string& Folder(); // ends in "/"
};
