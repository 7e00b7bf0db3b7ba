#include "platform/ui.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/WebView.h"
#include "platform/ui/tests/FileDialogAnswer.h"
#include "platform/ui/window/WindowPeer.h"
#include "tests/support/RecordedShell.h"
#include "tests/support/TestHome.h"
#include "tests/support/TestWebServer.h"

#include <QApplication>
#include <QLineEdit>
#include <QMouseEvent>

#include <gmock/gmock.h>

using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::Not;

namespace {

constexpr DWORD kPatience = 60'000;

std::string Titled(const std::string& title, const std::string& body = "text") {
    return Format("<html><head><title>%s</title></head><body style='margin:0'>%s</body></html>", title, body);
}
std::string BigLink(const std::string& address, const std::string& more = "") {
    return Format("<a href='%s' %s style='font-size:90px'>WWWW</a>", address, more);
}

struct Listener : CWnd {
    void OnChar(UINT character, UINT, UINT) override { typed += char(character); }
    std::string typed;
};

class WebTest : public testing::Test, public WebListener {
protected:
    void Open(WebOptions options) {
        ASSERT_TRUE(window.Create("", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {0, 0, 600, 400}, nullptr));
        view.emplace(std::move(options), this);
        ASSERT_TRUE(view->Create({0, 0, 500, 300}, &window, 100));
    }
    [[nodiscard]] bool Ends(const std::function<void()>& load) {
        events.clear();
        ended = false;
        load();
        return PumpFor(kPatience, [&] { return ended; });
    }
    [[nodiscard]] bool Load(const std::string& address) {
        return Ends([&] { view->Navigate(address); });
    }
    // The engine drops input until it has drawn the page, so the mouse first feels for the link.
    void ClickLink() {
        const auto send = [&](QEvent::Type type, QPoint at, Qt::MouseButton button, Qt::MouseButtons held) {
            QWidget* target = view->Peer()->Widget()->childAt(at);
            QMouseEvent event(type, at, target->mapToGlobal(at), button, held, Qt::NoModifier);
            QApplication::sendEvent(target, &event);
        };
        status.clear();
        for (int i = 0; i < 1000 && status.empty(); ++i) {
            send(QEvent::MouseMove, {450, 280}, Qt::NoButton, {});
            send(QEvent::MouseMove, {50 + i % 9, 60}, Qt::NoButton, {});
            PumpFor(50, [&] { return !status.empty(); });
        }
        send(QEvent::MouseButtonPress, {50, 60}, Qt::LeftButton, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, {50, 60}, Qt::LeftButton, {});
    }

    bool OnBeforeNavigate(const std::string& address, bool clicked) override {
        Note(clicked ? "clicked" : "before", address);
        return allow;
    }
    void OnNavigateComplete(const std::string& address) override { Note("reached", address); }
    void OnDocumentComplete(const std::string& address) override { Note("complete", address), ended = true; }
    void OnNavigateError(const std::string& address) override { Note("error", address), ended = true; }
    void OnStatusText(const std::string& text) override { status = text; }
    void OnTitleChange(const std::string& title) override { titles += title + "|"; }
    void OnCommandState(bool canGoBack, bool canGoForward) override { back = canGoBack, forward = canGoForward; }
    void Note(const std::string& what, const std::string& address) {
        events.push_back(what + " " + (address.starts_with(server.Address()) ? address.substr(server.Address().size()) : address));
    }

    TestWebServer server;
    std::vector<std::string> events;
    std::string status, titles;
    bool allow = true, ended = false, back = false, forward = false;
    Listener window;
    std::optional<CWebView> view;
};

class EitherMaker : public WebTest, public testing::WithParamInterface<WebMaker> {
    void SetUp() override { Open({.maker = GetParam()}); }
};
INSTANTIATE_TEST_SUITE_P(Web, EitherMaker, testing::Values(WebMaker::Engine, WebMaker::Plain),
                         [](const auto& test) { return test.param == WebMaker::Engine ? "Engine" : "Plain"; });

} // namespace

TEST_P(EitherMaker, TellsARedirectedLoadInOrderAndWalksItsHistory) {
    server.Put("/old", "", "302 Found\r\nLocation: /one");
    server.Put("/one", Titled("One", BigLink("/two", "target=_blank")));
    server.Put("/two", "<p>no title</p>");
    ASSERT_TRUE(Load(server.Address("/old")));
    EXPECT_THAT(events, ElementsAre("before /old", "before /one", "reached /one", "complete /one"));
    EXPECT_EQ(view->GetTitle(), "One");
    EXPECT_EQ(view->GetReadyState(), WebState::Complete);
    EXPECT_FALSE(back);

    ASSERT_TRUE(Ends([&] { ClickLink(); }));
    EXPECT_THAT(events, ElementsAre("clicked /two", "reached /two", "complete /two"));
    EXPECT_EQ(view->GetTitle(), "");
    EXPECT_TRUE(back);
    MSG altLeft{.hwnd = view->m_hWnd, .message = WM_SYSKEYDOWN, .wParam = VK_LEFT};
    ASSERT_TRUE(Ends([&] { EXPECT_TRUE(view->PreTranslateMessage(altLeft)); }));
    EXPECT_EQ(view->GetLocationURL(), server.Address("/one"));
    EXPECT_TRUE(forward);

    server.Put("/one", Titled("New"));
    ASSERT_TRUE(Ends([&] { view->Refresh(); }));
    EXPECT_EQ(view->GetTitle(), "New");
    EXPECT_THAT(titles, Not(HasSubstr("127.0.0.1")));
    ASSERT_TRUE(Load(CWebView::kBlank));
    EXPECT_THAT(events, ElementsAre("before about:blank", "reached about:blank", "complete about:blank"));
}

TEST_P(EitherMaker, SaysWhyThereIsNoPageWithoutTheAddress) {
    const std::string dead = TestWebServer().Address("/?password=secret"), file = TestHome::Folder() + "page.html";
    ASSERT_TRUE(WriteWholeFile(file, Titled("Local")));
    const std::string noPort = "http://127.0.0.1:0/?secret", script = "javascript:1";
    for (const std::string& address : {dead, noPort, server.Address("/missing?secret"), "file://" + file, file, script}) {
        ASSERT_TRUE(Load(address)) << address;
        EXPECT_THAT(events.back(), testing::StartsWith("error ")) << address;
        EXPECT_THAT(view->GetFailure(), testing::AllOf(HasSubstr("could not be loaded"), Not(HasSubstr("secret"))));
    }
    server.Put("/gone", Titled("The server's own words"), "404 Not Found\r\nContent-Type: text/html");
    ASSERT_TRUE(Load(server.Address("/gone")));
    EXPECT_EQ(view->GetFailure(), "");
    EXPECT_EQ(titles, "The server's own words|");
}

TEST_P(EitherMaker, ARefusedClickLeavesThePage) {
    ASSERT_TRUE(Ends([&] { view->SetHtml(Titled("Own", BigLink("symbol:2"))); }));
    EXPECT_THAT(events, ElementsAre("reached about:blank", "complete about:blank"));
    allow = false;
    events.clear();
    ClickLink();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !events.empty(); }));
    EXPECT_THAT(events, ElementsAre("clicked symbol:2"));
    EXPECT_EQ(view->GetTitle(), "Own");
    EXPECT_EQ(view->GetFailure(), "");
}

TEST_P(EitherMaker, TypedCharactersReachTheWindowAroundItInTheirOrder) {
    server.Put("/", Titled("No fields"));
    ASSERT_TRUE(Load(server.Address("/")));
    for (const char c : std::string("IBM")) view->SendMessage(WM_CHAR, WPARAM(c), 1);
    EXPECT_EQ(window.typed, "IBM"); // at once, as the next key may go elsewhere
}

TEST_P(EitherMaker, SavesAndPrintsWhatItShows) {
    ASSERT_TRUE(Ends([&] { view->SetHtml(Titled("Own", "<div id=list><div>old</div></div><div>rest</div>")); }));
    view->SetElementHtml("list", "new \"one\"");
    const std::string saved = TestHome::Folder() + "story.html", printed = TestHome::Folder() + "story.pdf";
    DeleteFile(saved), DeleteFile(printed);
    WhenFileDialogOpens([&](QFileDialog& dialog) {
        view->SetHtml(Titled("Next", "a story that comes meanwhile"));
        PumpFor(300);
        auto* name = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        name->setText(QString::fromStdString(TestHome::Folder()) + name->text());
        static_cast<QDialog&>(dialog).accept();
    });
    view->Exec(WebCommand::SaveAs, "story");
    std::string text;
    ASSERT_TRUE(PumpFor(kPatience, [&] { return ReadWholeFile(saved, text); }));
    EXPECT_THAT(text, HasSubstr(">new \"one\"</div><div>rest"));
    EXPECT_TRUE(PumpFor(kPatience, [&] { return view->GetTitle() == "Next"; }));
    WhenFileDialogOpens([&](QFileDialog& dialog) {
        EXPECT_EQ(dialog.directory(), QDir(QString::fromStdString(TestHome::Folder()))) << "where the last page went";
        dialog.reject();
    });
    view->Exec(WebCommand::SaveAs, "next");

    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr") && key.SetText("Printer", "file:" + printed) == 0);
    view->Exec(WebCommand::Print);
    ASSERT_TRUE(ReadWholeFile(printed, text));
    EXPECT_THAT(text, HasSubstr("%%EOF"));
    EXPECT_THAT(text, HasSubstr("/BaseFont")); // a picture of the page could not be searched
}

TEST_F(WebTest, ScriptsRunButReachNoFileAndOpenNothing) {
    Open({});
    const auto opened = RecordShell();
    const std::string file = TestHome::Folder() + "local.js";
    ASSERT_TRUE(WriteWholeFile(file, "window.read = true"));
    TestWebServer other;
    server.Put("/download", "x", "200 OK\r\nContent-Type: application/zip");
    server.Put("/", Titled("Before", Format(R"(<script src='file://%s'></script><img src='%s'><a id=m href='mailto:a@b.example'></a>
        <a id=d href='/download'></a>%s<script>onload = () => { m.click(); d.click(); window.open('/popup');
        fetch('file://%s').then(() => document.title = 'Read', () => document.title = window.read ? 'Read' : 'Refused'); }</script>)",
                                            file, other.Address("/picture"), BigLink("mailto:me@b.example"), file)));
    view->Navigate(server.Address("/?password=secret"));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view->GetTitle().starts_with("Re") && !server.Request("/download").empty(); }));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view->GetReadyState() == WebState::Complete; }));
    EXPECT_EQ(view->GetTitle(), "Refused");
    EXPECT_THAT(other.Request("/picture"), testing::AllOf(HasSubstr("GET"), Not(HasSubstr("secret"))));

    ClickLink();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return opened().ends_with("me@b.example\n"); }));
    EXPECT_EQ(opened(), "mailto:me@b.example\n");
    EXPECT_EQ(server.Request("/popup"), "");
}

TEST_F(WebTest, WithoutScriptsOnlyTheUserActs) {
    Open({.scripts = false});
    const auto opened = RecordShell();
    server.Put("/download", "x", "200 OK\r\nContent-Type: application/zip");
    server.Put("/", Titled("Quiet", BigLink("/download") + "<script>document.title = 'Ran'</script>"));
    ASSERT_TRUE(Load(server.Address("/")));
    EXPECT_EQ(view->GetTitle(), "Quiet");
    ClickLink();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return opened() == server.Address("/download\n"); }));
    EXPECT_EQ(view->GetReadyState(), WebState::Complete);
    EXPECT_EQ(view->GetFailure(), "");
}

TEST_F(WebTest, NeitherAPageNorAServerHoldsTheUser) {
    Open({});
    int boxes = 0;
    SetMessageBoxHook([&](const std::string&, UINT, int& answer) { return ++boxes, answer = IDOK, true; });
    server.Put("/", Titled("Holds", BigLink("#here")
                                        + "<script>onbeforeunload = event => event.preventDefault();"
                                          "setInterval(() => { alert('Stay!'); document.title += '.'; }, 20)</script>"));
    server.Put("/private", Titled("Refused"), "401 Unauthorized\r\nContent-Type: text/html\r\nWWW-Authenticate: Basic realm=\"x\"");
    ASSERT_TRUE(Load(server.Address("/")));
    ClickLink(); // a page that nobody has touched may not ask
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view->GetTitle().ends_with("....."); }));
    ASSERT_TRUE(Load(server.Address("/private")));
    EXPECT_EQ(view->GetTitle(), "Refused");
    EXPECT_EQ(boxes, 1);
    SetMessageBoxHook({});
}

TEST_F(WebTest, AnotherServerIsNotToldTheAddressOfThePageThatLinksToIt) {
    Open({});
    TestWebServer other;
    other.Put("/", Titled("Other"));
    server.Put("/", Titled("Own", BigLink(other.Address("/"))));
    ASSERT_TRUE(Load(server.Address("/?password=secret")));
    ASSERT_TRUE(Ends([&] { ClickLink(); }));
    EXPECT_THAT(other.Request("/"), testing::AllOf(HasSubstr("GET"), Not(HasSubstr("secret"))));
}

TEST_F(WebTest, PlainHtmlShowsOnlyTheFilesOfItsFolder) {
    const std::string folder = TestHome::Folder() + "pages/", outside = TestHome::Folder() + "outside.png";
    ASSERT_EQ(mkdir(folder.c_str(), 0700), 0);
    QImage picture(10, 900, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(QString::fromStdString(outside)) && picture.save(QString::fromStdString(folder + "inside.png")));
    ASSERT_TRUE(WriteWholeFile(folder + "in.html", "<img src=inside.png>"));
    ASSERT_TRUE(WriteWholeFile(folder + "out.html", Format("<img src='%s'><img src='../outside.png'>", outside)));
    Open({.maker = WebMaker::Plain, .folder = folder});
    ASSERT_TRUE(Load(folder + "in.html"));
    EXPECT_GT(view->GetContentHeight(), 900);
    ASSERT_TRUE(Load(folder + "out.html"));
    EXPECT_LT(view->GetContentHeight(), 900);
    ASSERT_TRUE(Load(folder + "../outside.png"));
    EXPECT_NE(view->GetFailure(), "");
}

TEST_F(WebTest, PlainHtmlTellsWhereItsLinksStand) {
    Open({.maker = WebMaker::Plain});
    view->SetHtml(
        "<table><tr><td>10:30</td><td><a href='link:0'>first</a></td></tr><tr><td>10:29</td><td><a href='link:1'>second</a></td></tr>"
        "</table><p>none</p>");
    const std::vector<WebLink> links = view->GetLinks();
    ASSERT_EQ(links.size(), 2u);
    EXPECT_EQ(links[1].address, "link:1");
    EXPECT_GT(links[0].bottom, 0);
    EXPECT_GT(links[1].bottom, links[0].bottom);
    EXPECT_LT(links[1].bottom, view->GetContentHeight());
}

TEST_F(WebTest, AViewMayGoWhileItLoadsOrTells) {
    server.Put("/", Titled("One"));
    for (const WebMaker maker : {WebMaker::Engine, WebMaker::Plain}) {
        struct Closer : WebListener {
            void OnNavigateComplete(const std::string&) override { view.reset(); }
            void OnDocumentComplete(const std::string&) override { ADD_FAILURE() << "told after its end"; }
            std::optional<CWebView> view;
        } closer;
        window.DestroyWindow();
        Open({.maker = maker});
        view->Navigate(server.Address("/"));
        view.reset();
        ASSERT_TRUE(closer.view.emplace(WebOptions{.maker = maker}, &closer).Create({0, 0, 99, 99}, &window, 1));
        closer.view->Navigate(server.Address("/"));
        EXPECT_TRUE(PumpFor(kPatience, [&] { return !closer.view; }));
    }
}
