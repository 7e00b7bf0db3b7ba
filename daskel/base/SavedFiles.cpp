#include "daskel/base/SavedFiles.h"

#include "daskel/Daskel.h"
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "platform/core/include/File.h"

void ReportFileProblem(const std::string& text) {
    if (g_main)
        g_main->ShowProblem(text);
    else
        WriteLog(text);
}

void RemoveUnfinishedSaves(const std::string& path) {
    CSafeFile neverCommitted; // opening one clears its folder
    [[maybe_unused]] const bool opened = neverCommitted.Open(path);
}
