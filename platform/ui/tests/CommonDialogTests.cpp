#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/dialogs/ToolkitDialog.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/tests/FileDialogAnswer.h"
#include "platform/ui/window/WindowPeer.h"
#include "tests/support/Pump.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>

#include <gtest/gtest.h>

namespace {

struct Options {
    int32_t volume = 0;
};
const DlgRow kOptions[] = {dlg::Check(100, "With &volume", &Options::volume)};

// Refuses the first choice.
struct StrictFileDialog : CFileDialog {
    using CFileDialog::CFileDialog;
    int asked = 0;
    BOOL OnFileNameOK() override { return ++asked == 1; }
};

} // namespace

TEST(FileDialog, GivesTheNameWithItsEndingAndTheOptionsBelow) {
    Options options;
    StrictFileDialog dialog(FALSE, "ftd", "", 0, "Layouts|*.ftd|All files|*.*||");
    dialog.m_folder = SuiteFolder();
    dialog.SetPanel(kOptions, &options);
    WhenFileDialogOpens([&](QFileDialog& window) {
        EXPECT_EQ(window.nameFilters().size(), 2);
        dialog.SetFileNameText("mine");
        dialog.Panel()->CheckDlgButton(100, 1);
        static_cast<QDialog&>(window).accept();
        EXPECT_TRUE(window.isVisible()); // refused
        QKeyEvent save(QEvent::ShortcutOverride, Qt::Key_S, Qt::AltModifier), letter(QEvent::ShortcutOverride, Qt::Key_S, Qt::NoModifier);
        for (QKeyEvent* key : {&save, &letter}) {
            key->ignore();
            QApplication::sendEvent(dialog.Panel()->GetDlgItem(100)->Peer()->Widget(), key);
        }
        EXPECT_TRUE(!save.isAccepted() && letter.isAccepted()) << "the dialog's underlined letters work from the options, too";
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, QStringLiteral("\r"));
        QApplication::sendEvent(dialog.Panel()->GetDlgItem(100)->Peer()->Widget(), &enter);
        EXPECT_FALSE(window.isVisible()) << "Enter saves, from the options too";
        if (window.isVisible()) window.reject();
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(dialog.GetFileName(), "mine.ftd");
    EXPECT_EQ(dialog.GetFileExt(), "ftd");
    EXPECT_EQ(options.volume, 1);
}

TEST(FileDialog, ANameInAnyLettersCanBeChosen) {
    const QString folder = QString::fromStdString(NativePath(SuiteFolder())) + QStringLiteral("\u0418\u0432\u0430\u043D/");
    const QString first = folder + QStringLiteral("\u041C\u043E\u0439.ftd"), second = folder + QStringLiteral("\u0422\u043E\u0442.ftd");
    ASSERT_TRUE(QDir().mkpath(folder) && QFile(first).open(QIODevice::WriteOnly));
    const auto choose = [](BOOL open, const QString& path) {
        CFileDialog dialog(open, "ftd");
        WhenFileDialogOpens([path](QFileDialog& window) {
            window.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(path); // selectFile leaves a field that has the focus
            static_cast<QDialog&>(window).accept();
            if (window.isVisible()) window.reject(); // it has refused
        });
        return dialog.DoModal() == IDOK ? NativePath(dialog.GetPathName()) : "";
    };
    EXPECT_EQ(choose(TRUE, first), first.toStdString());
    const QString plain = folder + QStringLiteral("mine.ftd");
    EXPECT_EQ(choose(FALSE, plain), plain.toStdString());
    EXPECT_EQ(choose(FALSE, second), second.toStdString()); // as long as the first
}

TEST(FileDialog, ADotInANameBeginsNoExtensionUnlessItLooksLikeOne) {
    const std::string folder = SuiteFolder() + "dots/";
    ASSERT_TRUE(CreateFolders(folder) && WriteWholeFile(folder + "plain", "x") && WriteWholeFile(folder + "Look 28.12.rvw", "x"));
    const std::tuple<BOOL, const char*, const char*> cases[] = {{FALSE, "Trading 28.12.2026", "Trading 28.12.2026.rvw"},
                                                                {FALSE, "Look 1.2 of mine", "Look 1.2 of mine.rvw"},
                                                                {FALSE, "Monday 28.12.", "Monday 28.12.rvw"},
                                                                {FALSE, "Ideas.new", "Ideas.new.rvw"},
                                                                {FALSE, "other.csv", "other.csv"},
                                                                {FALSE, "Q4 \"swing\" list", "Q4 'swing' list.rvw"},
                                                                {FALSE, "\"quoted\"", "quoted.rvw"},
                                                                {TRUE, "plain", "plain"},
                                                                {TRUE, "Look 28.12", "Look 28.12.rvw"},
                                                                {TRUE, "look 28.12", "Look 28.12.rvw"},
                                                                {TRUE, "missing", "missing.rvw"}};
    for (const auto& [open, typed, taken] : cases) {
        CFileDialog dialog(open, "rvw", "", 0, "Workspaces|*.rvw||");
        dialog.m_folder = folder;
        WhenFileDialogOpens([&](QFileDialog& window) {
            dialog.SetFileNameText(typed);
            static_cast<QDialog&>(window).accept();
        });
        EXPECT_EQ(dialog.DoModal(), IDOK) << typed;
        EXPECT_EQ(dialog.GetFileName(), taken);
    }
}

TEST(FileDialog, AFormatOfItsOwnGetsItsEndingBehindAnyOther) {
    for (const char* typed : {"book.old", "monday.txt", "week"}) {
        CFileDialog dialog(FALSE, "rvw", "", 0, "Workspaces|*.rvw||");
        dialog.m_folder = SuiteFolder();
        dialog.m_hasOwnFormat = true;
        WhenFileDialogOpens([&](QFileDialog& window) {
            dialog.SetFileNameText(typed);
            static_cast<QDialog&>(window).accept();
        });
        EXPECT_EQ(dialog.DoModal(), IDOK) << typed;
        EXPECT_EQ(dialog.GetFileName(), typed + std::string(".rvw"));
    }
}

TEST(FileDialog, AFileInOtherCapitalsIsReplacedOnlyAfterAQuestion) {
    const std::string folder = SuiteFolder() + "capitals/";
    ASSERT_TRUE(CreateFolders(folder) && WriteWholeFile(folder + "morning.rvw", "x"));
    for (const char* typed : {"Morning", "morning ", "MORNING.RVW"}) {
        CFileDialog dialog(FALSE, "rvw", "", OFN_OVERWRITEPROMPT, "Workspaces|*.rvw||");
        dialog.m_folder = folder;
        std::string told;
        WhenFileDialogOpens([&](QFileDialog& window) {
            dialog.SetFileNameText(typed);
            drive::OnNextMessageBox(IDNO, &told);
            static_cast<QDialog&>(window).accept();
            window.reject();
        });
        EXPECT_EQ(dialog.DoModal(), IDCANCEL);
        EXPECT_EQ(told, "morning.rvw already exists.\nDo you want to replace it?") << typed;
    }
}

TEST(FileDialog, NothingIsSavedInAMissingFolder) {
    CFileDialog dialog(FALSE, "csv", "", 0, "Tables|*.csv||");
    dialog.m_folder = SuiteFolder();
    std::string told;
    WhenFileDialogOpens([&](QFileDialog& window) {
        dialog.SetFileNameText("missing/table");
        drive::OnNextMessageBox(IDOK, &told);
        static_cast<QDialog&>(window).accept();
        EXPECT_TRUE(window.isVisible());
        dialog.SetFileNameText("table");
        static_cast<QDialog&>(window).accept();
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_TRUE(told.starts_with("This folder does not exist"));
    EXPECT_EQ(dialog.GetFileName(), "table.csv");
}

TEST(FileDialog, ADotBeforeTheNameHidesNoFileAndTwoLeadToTheFolderAbove) {
    const std::string folder = SuiteFolder() + "dotted/";
    ASSERT_TRUE(CreateFolders(folder));
    CFileDialog dialog(FALSE, "rvw", "", 0, "Workspaces|*.rvw||");
    dialog.m_folder = folder;
    dialog.m_hasOwnFormat = true;
    std::string told;
    WhenFileDialogOpens([&](QFileDialog& window) {
        dialog.SetFileNameText(".mine");
        drive::OnNextMessageBox(IDOK, &told);
        static_cast<QDialog&>(window).accept();
        EXPECT_TRUE(window.isVisible());
        dialog.SetFileNameText("..");
        static_cast<QDialog&>(window).accept();
        EXPECT_TRUE(window.isVisible());
        dialog.SetFileNameText("mine");
        static_cast<QDialog&>(window).accept();
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_TRUE(told.starts_with("Files whose names begin with a dot are hidden"));
    EXPECT_EQ(dialog.GetPathName(), SuiteFolder() + "mine.rvw");
}

TEST(FileDialog, EnterOpensTheNamedFileAlsoBehindAClickBesideTheFiles) {
    const std::string folder = SuiteFolder() + "beside/";
    ASSERT_TRUE(CreateFolders(folder) && WriteWholeFile(folder + "horn.wav", "x"));
    CFileDialog dialog(TRUE, "wav", "horn.wav", OFN_FILEMUSTEXIST, "Sounds|*.wav||");
    dialog.m_folder = folder;
    WhenFileDialogOpens([](QFileDialog& window) {
        auto* files = window.findChild<QAbstractItemView*>(QStringLiteral("treeView"));
        files->setFocus(Qt::MouseFocusReason);
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, QStringLiteral("\r"));
        QApplication::sendEvent(files, &enter);
        EXPECT_FALSE(window.isVisible());
        if (window.isVisible()) window.reject();
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(dialog.GetFileName(), "horn.wav");
}

TEST(FileDialog, CancellingGivesNoName) {
    CFileDialog dialog(TRUE);
    WhenFileDialogOpens([](QFileDialog& window) { window.reject(); });
    EXPECT_EQ(dialog.DoModal(), IDCANCEL);
    EXPECT_EQ(dialog.GetPathName(), "");
}

TEST(ToolkitDialogs, OneOverAnotherIsCancelledFirst) {
    QMessageBox lower, upper;
    PostFunction([&] {
        PostFunction([&] {
            EXPECT_TRUE(CancelTopDialog());
            EXPECT_FALSE(upper.isVisible());
            EXPECT_TRUE(lower.isVisible());
            upper.reject();
        });
        RunToolkitDialog(upper);
        EXPECT_TRUE(CancelTopDialog());
    });
    RunToolkitDialog(lower);
}

TEST(FindDialog, TellsItsOwnerWhatToFind) {
    struct Owner : CWnd {
        std::string told;
        Owner() { OnMessage(kFindMessage, &Owner::OnFind); }
        LRESULT OnFind(WPARAM, LPARAM record) {
            const auto& dialog = *reinterpret_cast<CFindReplaceDialog*>(record);
            told += dialog.GetFindString() + (dialog.SearchDown() ? " down" : " up") + (dialog.MatchCase() ? " case" : "")
                    + (dialog.MatchWholeWord() ? " word" : "") + "\n";
            return 0;
        }
    } owner;
    ASSERT_TRUE(owner.Create("Editor", "", WS_POPUP, {0, 0, 200, 100}, nullptr));
    auto* dialog = new CFindReplaceDialog; // deletes itself
    ASSERT_TRUE(dialog->Create("IBM", FR_DOWN | FR_MATCHCASE, &owner));
    drive::Click(*dialog, IDOK);
    constexpr UINT kFindText = 1152, kWholeWord = 1040, kUp = 1056;
    dialog->SetDlgItemText(kFindText, "BUSY");
    drive::Click(*dialog, kWholeWord);
    drive::Click(*dialog, kUp);
    drive::Click(*dialog, IDOK);
    dialog->SetDlgItemText(kFindText, "WIDE");
    dialog->GetDlgItem(kFindText)->SetFocus();
    for (const bool shift : {false, true}) SendKeyInput(VK_F1 + 2, shift);
    PumpUntilIdle();
    drive::Click(*dialog, IDCANCEL);
    EXPECT_EQ(owner.told, "IBM down case\nBUSY up case word\nWIDE down case word\nWIDE up case word\n");
    owner.DestroyWindow();
}
