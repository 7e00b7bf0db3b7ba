#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/messages.h"
#include "ravolt/browser/BrowserCommands.h"
#include "ravolt/browser/BrowserView.h"
#include "ravolt/tests/LiveFrame.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

using testing::EndsWith, testing::HasSubstr, testing::Not;

namespace {

constexpr DWORD kPatience = 20'000;

class Browser : public testing::Test {
protected:
    void SetUp() override {
        setenv("RAVOLT_WEB", "record", 1);
        ASSERT_TRUE(live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
        Prefs().m_nChildWindowTitleFormat = 0;
    }
    void TearDown() override {
        app.m_pMainWnd = nullptr; // its end is not the program's
        for (CDocTemplate* windows : {&browsers, &headlines, &boards}) windows->CloseAllDocuments();
        Frame().SetWorkspaceDirty(false);
    }
    static CMSBrowserView& Open(CDocTemplate& windows, const std::string& text) {
        return dynamic_cast<CMSBrowserView&>(*windows.OpenDocumentFile(text.c_str())->Views()[0]);
    }
    // The address of the load that has ended since the last call, without the market's own.
    std::string Next(CMSBrowserView& view) {
        std::vector<std::string>& addresses = view.Web().Recorder()->addresses;
        if (!PumpFor(kPatience, [&] { return !addresses.empty() && view.Web().GetReadyState() == WebState::Complete; })) return "nothing";
        const std::string address = std::exchange(addresses, {}).back(), market = "http://" + live.Market().LineServer();
        return address.starts_with(market) ? address.substr(market.size()) : address;
    }
    static void Tell(CMSBrowserView& view, const char* expression) {
        view.SendMessage(WM_CHILDWINDOW_COMMAND, kChangeExpression, LPARAM(expression));
    }
    static void Command(CMSBrowserView& view, UINT id) { view.SendMessage(WM_COMMAND, id); }
    static std::string Caption(CMSBrowserView& view) { return view.GetDocument()->GetTitle(); }

    static std::string Saved(CMSBrowserView& view) {
        const std::string path = TestHome::Folder() + "state";
        StreamData stream;
        std::string bytes;
        EXPECT_TRUE(stream.Open(path, true) && view.SendMessage(WM_CHILDWINDOW_COMMAND, kSaveState, LPARAM(&stream)) && stream.Commit()
                    && ReadWholeFile(path, bytes));
        return bytes;
    }
    static void Load(CMSBrowserView& view, int32_t link, const char* symbol, const std::string& page, uint32_t kinds) {
        const std::string path = TestHome::Folder() + "state";
        StreamData out, in;
        ASSERT_TRUE(out.Open(path, true));
        {
            const StreamBlock block(out);
            out.PutLong(link);
            out.PutString(symbol);
            out.PutString(page);
            out.PutDWord(kinds);
        }
        ASSERT_TRUE(out.Commit() && in.Open(path, false));
        view.SendMessage(WM_CHILDWINDOW_COMMAND, kLoadState, LPARAM(&in));
    }

    CWinApp app{"test"};
    LiveFrame live;
    CDocTemplate browsers{kBrowserResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CMSBrowserView>()};
    CDocTemplate headlines{kHeadlinesResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CStreamingHeadlineView>()};
    CDocTemplate boards{kMessageBoardResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CMessageBoardBrowserView>()};
};

} // namespace

TEST_F(Browser, FollowsTheSymbolAsTheServiceNamesIt) {
    CMSBrowserView& view = Open(browsers, NamedUrl("SEC_S") + " ibm");
    EXPECT_EQ(Next(view), "/filings?symbols=IBM");
    view.Web().Recorder()->SetTitle("Filings");
    EXPECT_EQ(Caption(view), "Filings [NYSE:IBM]");
    Prefs().m_nChildWindowTitleFormat = 4;
    view.SendMessage(WM_VIEW_NOTICE, kTitleFormatChanged);
    Next(view);
    EXPECT_EQ(Caption(view), "IBM");

    const std::pair<const char*, const char*> cases[] = {
        {"XYZ,5", "XYZ"}, {"$INDU,D", "%24INDU"}, {"ZZNONE,5", "ZZNONE"}, {"XYZ-LSE,5", "XYZ-LSE"}, {"EUR A0-FX,1", "EUR%20A0-FX"}};
    for (const auto& [expression, value] : cases) {
        Tell(view, expression);
        EXPECT_EQ(Next(view), std::string("/filings?symbols=") + value);
    }
}

TEST_F(Browser, ASpreadIsAboutBothItsSymbolsAndKeepsItsName) {
    CMSBrowserView& view = Open(headlines, "");
    Next(view);
    Tell(view, "XYZ - NYSE:IBM,5");
    EXPECT_THAT(Next(view), HasSubstr("symbols=XYZ%2CIBM"));
    view.OnActivateView(TRUE, &view, &view);
    std::string shown;
    EXPECT_TRUE(Frame().GetToolbarExpression(shown, false, false));
    EXPECT_EQ(shown, "XYZ - NYSE:IBM");
    EXPECT_THAT(Saved(view), HasSubstr("XYZ - NYSE:IBM"));
    for (const char* typed : {"(XYZ + IBM) / 2", "MSFT"}) {
        Tell(view, typed);
        EXPECT_THAT(Next(view), HasSubstr(*typed == 'M' ? "symbols=MSFT" : "symbols=XYZ%2CIBM"));
    }
}

TEST_F(Browser, OnlyLinkedWindowsFollow) {
    CMSBrowserView &always = Open(boards, ""), &behind = Open(boards, ""), &plain = Open(browsers, "http://127.0.0.1:9/a%20b");
    Load(always, kLinkAlways, "ORCL", NamedUrl("QUOTE_S"), 1);
    EXPECT_EQ(Next(always), "/quote?symbols=ORCL");
    EXPECT_EQ(Next(behind), "/board?symbols=XYZ");
    EXPECT_EQ(Next(plain), "http://127.0.0.1:9/a%20b");
    for (CMSBrowserView* view : {&behind, &plain, &always}) Tell(*view, "IBM,5");
    EXPECT_EQ(Next(always), "/quote?symbols=IBM");
    Tell(always, "ZZNONE,5"); // the window on top refuses it
    EXPECT_EQ(Next(always), "/quote?symbols=IBM");
    EXPECT_THAT(Saved(behind) + Saved(plain), Not(HasSubstr("IBM")));
    EXPECT_THAT(Saved(always), testing::AllOf(HasSubstr("IBM"), HasSubstr("http://*.localhost/quote?symbols=%s")));
}

TEST_F(Browser, GoesOnWithTheListedPageThatTheUserCameTo) {
    CMSBrowserView& view = Open(browsers, NamedUrl("SEC_S") + " XYZ");
    Next(view);
    EXPECT_EQ(drive::Update(ID_BROWSER_BACK), "disabled");
    view.Web().Recorder()->Click("/profile?symbols=IBM");
    Next(view);
    EXPECT_THAT(Caption(view), EndsWith("[IBM]"));
    EXPECT_EQ(drive::Update(ID_BROWSER_BACK), "enabled");
    Tell(view, "ORCL");
    EXPECT_EQ(Next(view), "/profile?symbols=ORCL");
    Command(view, ID_BROWSER_URL_FIRST + 1);
    EXPECT_EQ(Next(view), "/quote?symbols=ORCL");
    Command(view, ID_BROWSER_BACK);
    EXPECT_EQ(Next(view), "/profile?symbols=ORCL");
}

TEST_F(Browser, AltLeftLeadsBackToTheLastSymbol) {
    CMSBrowserView& view = Open(headlines, "");
    Next(view);
    for (const char* symbol : {"XYZ", "IBM"}) {
        Tell(view, symbol);
        Next(view);
    }
    MSG altLeft{.hwnd = view.Web().m_hWnd, .message = WM_SYSKEYDOWN, .wParam = VK_LEFT};
    EXPECT_TRUE(view.Web().PreTranslateMessage(altLeft));
    EXPECT_THAT(Next(view), HasSubstr("symbols=XYZ"));
    EXPECT_THAT(Caption(view), EndsWith("[XYZ]"));
    std::string shown;
    EXPECT_TRUE(Frame().GetToolbarExpression(shown, false, false));
    EXPECT_EQ(shown, "XYZ");
}

TEST_F(Browser, BackAtAStoryTheWindowHasItsSymbolAgain) {
    CMSBrowserView& view = Open(headlines, "");
    Next(view);
    Tell(view, "IBM");
    Next(view);
    view.Web().Recorder()->Click("/story/1");
    Next(view);
    Tell(view, "MSFT");
    Next(view);
    Command(view, ID_BROWSER_BACK);
    EXPECT_EQ(Next(view), "/story/1");
    EXPECT_THAT(Caption(view), EndsWith("IBM]"));
}

TEST_F(Browser, HomeAndBrokerPageComeFromThePreferences) {
    CMSBrowserView& view = Open(browsers, "");
    EXPECT_EQ(Next(view), "/news?symbols=XYZ");
    Command(view, ID_BROWSER_BROKER);
    EXPECT_THAT(live.boxes, testing::ElementsAre(HasSubstr("No broker page")));
    drive::OnNextDialog(212, [](CDialog& dialog) {
        drive::Set(dialog, 1083, "http://127.0.0.1:9/home?s=%s");
        drive::Set(dialog, 1084, "http://127.0.0.1:9/broker?s=%s");
        drive::Click(dialog, IDOK);
    });
    Command(view, ID_BROWSER_PREFERENCES);
    Command(view, ID_BROWSER_HOME);
    EXPECT_EQ(Next(view), "http://127.0.0.1:9/home?s=XYZ");
    Command(view, ID_BROWSER_BROKER);
    EXPECT_EQ(Next(view), "http://127.0.0.1:9/broker?s=XYZ");
    Command(view, ID_BROWSER_HOME);
    EXPECT_EQ(Next(view), "http://127.0.0.1:9/home?s=XYZ");

    // A fixed page about another symbol is that symbol's, also after a restart.
    Prefs().m_strHomePage = "http://*.localhost/news?symbols=IBM";
    CMSBrowserView& fixed = Open(browsers, "");
    EXPECT_EQ(Next(fixed), "/news?symbols=IBM");
    EXPECT_THAT(Caption(fixed), EndsWith("[IBM]"));
    EXPECT_THAT(Saved(fixed), HasSubstr("IBM"));
    Prefs().m_strHomePage.clear();
}

TEST_F(Browser, ThePasswordGoesToListedServersOnlyAndIsNeverShown) {
    pArkwellClient->SendLogon_Arkwell("trader", "secret");
    const std::string password = UrlEncode(pArkwellClient->GetUserPswd_Arkwell(true));
    ASSERT_FALSE(password.empty());
    const std::string urls = TestHome::Folder() + "urls.inf";
    ASSERT_TRUE(WriteWholeFile(urls, "SAFE=https://safe.example/\nOPEN=http://open.example/") && LoadNamedUrls(urls, true));
    const std::pair<const char*, bool> cases[] = {{"http://*.localhost/news", true},
                                                  {"https://SAFE.example/x", true},
                                                  {"http://safe.example/", false},
                                                  {"http://open.example/", false},
                                                  {"https://other.example/", false},
                                                  {"https://safe.example@other.example/", false},
                                                  {"https://safe.example.other.example/", false},
                                                  {"http://127.0.0.1:9/", false}};
    CMSBrowserView& view = Open(headlines, "");
    for (const auto& [server, trusted] : cases) {
        Next(view);
        Load(view, kLinkAlways, "dj:any", server + std::string("?s=%s&p=%s"), 0x51);
        const std::string request = view.Web().Recorder()->addresses.at(0);
        EXPECT_THAT(request, EndsWith(trusted ? Format("?s=DJ%%3A100&p=%s&username=&password=%s", password, password) : "?s=DJ%3A100&p="));
        view.Web().Recorder()->SetTitle("Yours is " + password);
        view.Web().Recorder()->Hover(request);
        EXPECT_THAT(Caption(view) + live.frame->GetMessageBar()->GetWindowText() + Saved(view), Not(HasSubstr(password)));
    }
    EXPECT_EQ(RequestAddress("https://other.example\\@safe.example/{password}"), "https://other.example\\@safe.example/");
    ResetNamedUrls();
}

TEST_F(Browser, F5LoadsThePageAgain) {
    CMSBrowserView& view = Open(headlines, "");
    const std::string page = Next(view);
    MSG f5{.hwnd = view.Web().m_hWnd, .message = WM_KEYDOWN, .wParam = VK_F1 + 4};
    EXPECT_TRUE(view.PreTranslateMessage(f5));
    EXPECT_EQ(Next(view), page);
}

TEST_F(Browser, FindsTheMarketAgainAfterItsRestart) {
    CMSBrowserView& view = Open(browsers, "http://*.localhost/status");
    EXPECT_EQ(Next(view), "/status");
    Command(view, ID_BROWSER_REFRESH);
    view.Web().Recorder()->FailLoad();
    live.Market().Kill();
    CMSBrowserView& later = Open(browsers, "http://*.localhost/service");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !later.Web().GetFailure().empty(); }));
    live.Market().Start();
    const auto shows = [&](CMSBrowserView& each, const char* page) {
        return each.Web().GetFailure().empty() && each.Web().GetLocationURL() == "http://" + live.Market().LineServer() + page;
    };
    EXPECT_TRUE(PumpFor(kPatience, [&] { return shows(view, "/status") && shows(later, "/service"); }));
}
