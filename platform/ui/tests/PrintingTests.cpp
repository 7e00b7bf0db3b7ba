#include "platform/core/include/File.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/Document.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/resource.h>

namespace {
class Sheet : public CView {
public:
    std::vector<std::string> log;
    int pages = 3;
    BOOL OnPreparePrinting(CPrintInfo& info) override {
        info.SetMaxPage(UINT(pages));
        return DoPreparePrinting(info);
    }
    void OnBeginPrinting(CDC& dc, CPrintInfo&) override { log.push_back(dc.IsPrinting() ? "begin" : "screen?"); }
    void OnPrint(CDC& dc, CPrintInfo& info) override {
        log.push_back(Format("page %d", info.m_nCurPage));
        EXPECT_GT(info.m_rectDraw.Width(), 1000) << "pixels of the printer";
        dc.TextOut(100, 100, "Text");
        if (info.m_nCurPage == 2 && pages == 9) info.m_bContinuePrinting = FALSE;
    }
    void OnEndPrinting(CDC&, CPrintInfo&) override { log.push_back("end"); }
    void OnDraw(CDC&) override {}
    void PostNcDestroy() override {}
};
} // namespace

TEST(Printing, RunsThePagesIntoTheFileThatTheUserHasSet) {
    const std::string file = TempFolder() + "printed.pdf";
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr"));
    EXPECT_EQ(key.SetText("Printer", "file:" + file), kRegOk);
    CWnd around;
    ASSERT_TRUE(around.Create("", "", WS_POPUP, {0, 0, 100, 100}, nullptr));
    Sheet sheet;
    ASSERT_TRUE(sheet.Create("", "Sheet", WS_CHILD, {0, 0, 50, 50}, &around));
    sheet.SendMessage(WM_COMMAND, 57607);
    EXPECT_EQ(sheet.log, (std::vector<std::string>{"begin", "page 1", "page 2", "page 3", "end"}));
    EXPECT_TRUE(FileExists(file));
    sheet.log.clear();
    sheet.pages = 9;
    sheet.OnFilePrint();
    EXPECT_EQ(sheet.log, (std::vector<std::string>{"begin", "page 1", "page 2", "end"}));

    int drawn = 0;
    EXPECT_TRUE(PrintPages(nullptr, "Workspace", 2, [&](CDC&, CPrintInfo&) { ++drawn; }));
    EXPECT_EQ(drawn, 2);
    EXPECT_EQ(key.SetText("Printer", "file:/no/such/folder/x.pdf"), kRegOk);
    std::vector<std::string> told;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) {
        told.push_back(text);
        answer = 1;
        return true;
    });
    const auto print = [] { return PrintPages(nullptr, "Workspace", 1, [](CDC& dc, CPrintInfo&) { dc.TextOut(100, 100, "Text"); }); };
    EXPECT_FALSE(print());

    EXPECT_EQ(key.SetText("Printer", "file:" + file), kRegOk);
    std::string old, kept;
    ASSERT_TRUE(ReadWholeFile(file, old));
    const auto before = std::signal(SIGXFSZ, SIG_IGN);
    rlimit most = {};
    getrlimit(RLIMIT_FSIZE, &most);
    const rlimit small{500, most.rlim_max}; // as on a full disk
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(print());
    setrlimit(RLIMIT_FSIZE, &most);
    std::signal(SIGXFSZ, before);
    EXPECT_TRUE(ReadWholeFile(file, kept) && kept == old);
    SetMessageBoxHook({});
    EXPECT_EQ(told, std::vector<std::string>(2, "The printer did not take the pages."));
    key.DeleteValue("Printer");
}

TEST(Printing, BeginsWithTheOrientationOfTheLastDay) {
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr"));
    for (const bool landscape : {true, false}) {
        ASSERT_EQ(key.SetText("Printer", "file:" + TempFolder() + "turned.pdf"), kRegOk);
        ASSERT_EQ(key.SetDword("Landscape", landscape), kRegOk);
        const auto page = CreatePrinterDC();
        ASSERT_TRUE(page);
        EXPECT_EQ(page->GetDeviceCaps(HORZRES) > page->GetDeviceCaps(VERTRES), landscape);
    }
    key.DeleteValue("Printer");
    key.DeleteValue("Landscape");
}
