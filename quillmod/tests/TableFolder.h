// A folder of market tables for one test, named in the ini file where the library looks for it.
#pragma once
#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "tests/support/TestHome.h"

#include <filesystem>
#include <string>

class TableFolder {
public:
    TableFolder() {
        std::filesystem::create_directories(Path() + "PelText");
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", "FilePath", Path(), "Daskel.ini"));
    }
    ~TableFolder() {
        std::filesystem::remove_all(Path());
        DeletePrivateProfileKey("DASKEL", "FilePath", "Daskel.ini");
    }
    TableFolder(const TableFolder&) = delete;
    TableFolder& operator=(const TableFolder&) = delete;

    static std::string Path() { return TestHome::Folder() + "tables/"; }
    std::string Write(const std::string& name, std::string_view text) const { // as it would be replaced in a running suite
        EXPECT_TRUE(WriteWholeFile(Path() + name, text));
        return Path() + name;
    }
    std::string WriteImploded(const std::string& name, std::string_view text) const {
        std::string imploded;
        ImplodeText(text, imploded);
        return Write(name, imploded);
    }
};
