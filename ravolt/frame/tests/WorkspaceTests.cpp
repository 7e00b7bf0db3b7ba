#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/tests/QuietFrame.h"
#include "tests/support/Pump.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

using Texts = std::vector<std::string>;

TEST(Workspace, ComesBackAsItWas) {
    QuietFrame quiet;
    Workspace& workspace = *quiet.frame->m_workspace;
    const std::string path = TestHome::Folder() + "mine.rvw";
    for (const char* expression : {"A,1", "B,5", "C,D"}) quiet.Open().expression = expression;
    CWnd* top = Frame().GetTopView()->GetParentFrame();
    top->MoveWindow(40, 50, 500, 300);
    EXPECT_TRUE(workspace.IsDirty());
    ASSERT_TRUE(workspace.Write(path));
    EXPECT_FALSE(workspace.IsDirty());

    quiet.Open();
    Prefs().m_nSavePromptChoice = 1; // without asking
    ASSERT_TRUE(workspace.Open(path));
    EXPECT_EQ(quiet.Shown(), (Texts{"C,D", "B,5", "A,1"}));
    std::string inBar;
    EXPECT_TRUE(Frame().GetToolbarExpression(inBar, false, true));
    EXPECT_EQ(inBar, "C,D") << "of the window on top";
    CRect place = Frame().GetTopView()->GetParentFrame()->GetWindowRect();
    quiet.frame->MDIClient()->ScreenToClient(place);
    EXPECT_EQ(place, CRect(40, 50, 540, 350));
    PumpUntilIdle();
    EXPECT_FALSE(workspace.IsDirty());
    EXPECT_EQ(workspace.Path(), path);
    EXPECT_NE(quiet.frame->GetWindowText().find("'Mine'"), std::string::npos) << quiet.frame->GetWindowText();

    quiet.Open();
    ASSERT_TRUE(workspace.Write(path));
    quiet.Open(); // which is saved first, and writes the backup anew
    workspace.MarkDirty(true);
    ASSERT_TRUE(workspace.Open(path + "-bak"));
    EXPECT_EQ(quiet.Shown().size(), 3u);
    EXPECT_EQ(workspace.Path(), "") << "the next Save of the workspace would overwrite what he adds here";
    EXPECT_TRUE(quiet.boxes.empty());
}

TEST(Workspace, DamagedOrMissingFilesLeaveTheWindowsAlone) {
    QuietFrame quiet;
    Workspace& workspace = *quiet.frame->m_workspace;
    quiet.Open().expression = "A,1";
    const std::string path = TestHome::Folder() + "good.rvw", other = TestHome::Folder() + "other.rvw";
    ASSERT_TRUE(workspace.Write(path));
    std::string good;
    ASSERT_TRUE(ReadWholeFile(path, good));
    Prefs().m_nSavePromptChoice = 1;
    const std::string before = workspace.Path();
    size_t refused = 0;
    for (const std::string& bytes : {std::string(), std::string(200, 'x'), std::string(200, '\0'), good.substr(0, 20)}) {
        EXPECT_TRUE(WriteWholeFile(other, bytes));
        EXPECT_FALSE(workspace.Open(other)) << bytes.size() << bytes.substr(0, 1);
        EXPECT_EQ(quiet.boxes.size(), ++refused);
        EXPECT_EQ(quiet.Shown(), Texts{"A,1"});
    }
    EXPECT_FALSE(workspace.Open(TestHome::Folder() + "none.rvw"));
    EXPECT_EQ(workspace.Path(), before);
    for (size_t length = 0; length < good.size(); ++length) { // cut anywhere
        EXPECT_TRUE(WriteWholeFile(other, good.substr(0, length)));
        EXPECT_FALSE(workspace.Read(other)) << length << " of " << good.size();
    }

    Prefs().m_nSavePromptChoice = kAskToSave;
    workspace.MarkDirty(true);
    bool asked = false;
    drive::OnNextDialog(231, [&](CDialog& question) {
        asked = true;
        question.SendMessage(WM_COMMAND, IDCANCEL);
    });
    EXPECT_FALSE(workspace.Open(TestHome::Folder() + "none.rvw"));
    EXPECT_FALSE(asked);
}

TEST(Workspace, ACutFileOpensAsFarAsItGoesIfTheUserAgrees) {
    QuietFrame quiet;
    Workspace& workspace = *quiet.frame->m_workspace;
    for (const char* expression : {"A,1", "B,5", "C,D"}) quiet.Open().expression = expression;
    const std::string path = TestHome::Folder() + "cut.rvw";
    std::string bytes;
    ASSERT_TRUE(workspace.Write(path) && ReadWholeFile(path, bytes));
    ASSERT_TRUE(WriteWholeFile(path, bytes.substr(0, bytes.rfind("B,5") + sizeof "B,5")));
    EXPECT_FALSE(workspace.Open(path));
    EXPECT_EQ(quiet.Shown(), (Texts{"C,D", "B,5", "A,1"}));

    SetMessageBoxHook([](const std::string&, UINT, int& answer) {
        answer = IDYES;
        return true;
    });
    EXPECT_TRUE(workspace.Open(path));
    EXPECT_EQ(quiet.Shown(), (Texts{"C,D", "B,5"}));
    EXPECT_EQ(workspace.Path(), "") << "Save would overwrite the damaged file";
    EXPECT_TRUE(workspace.IsDirty());
}

TEST(Workspace, WindowsThatCannotBeShownAreReported) {
    QuietFrame quiet;
    Workspace& workspace = *quiet.frame->m_workspace;
    const std::string path = TestHome::Folder() + "foreign.rvw";
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, true));
    const int16_t kinds[] = {kChartWindow, 99, 99, kChartWindow};
    stream.OpenBlock();
    stream.PutShort(int16_t(std::size(kinds)));
    stream.CloseBlock();
    stream.OpenBlock();
    for (const int16_t kind : kinds) {
        stream.OpenBlock();
        stream.PutShort(kind);
        stream.CloseBlock();
    }
    stream.CloseBlock();
    stream.OpenBlock();
    for (const char* state : {"A,1", "foreign", "foreign", "B,1"}) stream.PutString(state);
    ASSERT_TRUE(stream.Commit());

    ASSERT_TRUE(workspace.Open(path));
    EXPECT_EQ(quiet.Shown(), (Texts{"A,1", ""})); // nobody knows where the state of the second one begins
    ASSERT_EQ(quiet.boxes.size(), 1u);
    EXPECT_NE(quiet.boxes[0].find("Child window type 99 (2)"), std::string::npos) << quiet.boxes[0];
    EXPECT_EQ(workspace.Path(), "") << "Save would overwrite what was not shown";
    EXPECT_TRUE(workspace.IsDirty());
}

TEST(Workspace, ADamagedWindowIsReportedAndNotOverwritten) {
    QuietFrame quiet;
    Workspace& workspace = *quiet.frame->m_workspace;
    for (const char* expression : {"A", "B,5"}) quiet.Open().expression = expression;
    const std::string path = TestHome::Folder() + "damaged.rvw";
    std::string bytes;
    ASSERT_TRUE(workspace.Write(path) && ReadWholeFile(path, bytes));
    ASSERT_TRUE(bytes.ends_with(std::string("\x08\x02"
                                            "A\0",
                                            4)));
    bytes[bytes.size() - 4] = 0x18; // the text's length would take more bytes than are left
    ASSERT_TRUE(WriteWholeFile(path, bytes));
    Prefs().m_nSavePromptChoice = 1;

    ASSERT_TRUE(workspace.Open(path));
    EXPECT_EQ(quiet.Shown(), (Texts{"B,5", ""}));
    ASSERT_EQ(quiet.boxes.size(), 1u);
    EXPECT_NE(quiet.boxes[0].find("Damaged window (1)"), std::string::npos) << quiet.boxes[0];
    EXPECT_EQ(workspace.Path(), "");
}

TEST(Workspace, WhatCannotBeSavedStaysChanged) {
    QuietFrame quiet;
    Workspace& workspace = *quiet.frame->m_workspace;
    quiet.Open();
    EXPECT_FALSE(workspace.Write(TestHome::Folder() + "no such folder/mine.rvw"));
    EXPECT_TRUE(workspace.IsDirty());
    EXPECT_EQ(quiet.boxes.size(), 1u);
}

TEST(Workspace, RecentOnesWaitForDataAndAreForgottenOnlyWithTheirFile) {
    QuietFrame quiet;
    quiet.app.LoadStdProfileSettings();
    CRecentFileList& recent = *quiet.app.m_pRecentFileList;
    const std::string path = TestHome::Folder() + "recent.rvw";
    quiet.Open();
    ASSERT_TRUE(quiet.frame->m_workspace->Write(path));
    recent.Add(TestHome::Folder() + "gone.rvw");
    recent.Add(path);

    Session().programReady = false;
    CMenu menu;
    menu.CreateMenu();
    menu.AppendMenu(MF_STRING, ID_FILE_MRU_FIRST, "Recent Workspaces");
    UpdateMenu(menu, *quiet.frame);
    EXPECT_EQ(menu.GetMenuItemCount(), 2);
    for (const CMenu::Item& item : menu.Items()) EXPECT_TRUE(item.flags & MF_GRAYED) << item.text;
    Session().programReady = true;

    quiet.Open();
    drive::OnNextDialog(231, [](CDialog& question) { question.SendMessage(WM_COMMAND, IDCANCEL); });
    quiet.Command(ID_FILE_MRU_FIRST);
    EXPECT_EQ(quiet.Shown().size(), 2u);
    EXPECT_EQ(recent[0], path);

    Prefs().m_nSavePromptChoice = 1; // without asking
    quiet.Command(ID_FILE_MRU_FIRST + 1);
    EXPECT_EQ(recent[0], path);
    EXPECT_EQ(recent[1], "");
}
