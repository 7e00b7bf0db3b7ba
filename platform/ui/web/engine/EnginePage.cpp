// The page of a view that wants a full browser.
#include "platform/core/include/Clock.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/qt.h"
#include "platform/ui/web/WebPage.h"
#include "platform/ui/web/engine/EngineProfile.h"

#include <QAuthenticator>
#include <QEventLoop>
#include <QJsonArray>
#include <QJsonDocument>
#include <QPaintEngine>
#include <QPointer>
#include <QPrinter>
#include <QWebEngineHistory>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineSettings>
#include <QWebEngineView>

namespace {

using Navigation = QWebEnginePage::NavigationType;
using Gate = std::function<bool(const QUrl&, Navigation)>;

constexpr uint64_t kQuietBeforeAlertMs = 1000;
constexpr char kQuestionOnLeaving[] =
    "Are you sure you want to leave this page? Changes that you made may not be saved."; // the engine's words

// The engine's own boxes and log lines would show the page's address, which can hold a password.
class GatedPage : public QWebEnginePage {
public:
    GatedPage(QObject* parent, Gate gate, Gate newWindow = {})
        : QWebEnginePage(&EngineProfile(), parent), m_gate(std::move(gate)), m_newWindow(std::move(newWindow)) {}

private:
    bool acceptNavigationRequest(const QUrl& address, Navigation type, bool isMainFrame) override {
        return isMainFrame ? m_gate(address, type) : IsWebAddress(address) || IsInlineAddress(address);
    }
    // A new window's address is told only to that window, so a page without a view stands in until it has heard it.
    QWebEnginePage* createWindow(WebWindowType) override {
        if (!m_newWindow) return nullptr;
        if (m_standIn) m_standIn->deleteLater();
        m_standIn = new GatedPage(this, [this](const QUrl& address, Navigation type) {
            QMetaObject::invokeMethod(
                this, [this, address, type] { m_newWindow(address, type); }, Qt::QueuedConnection);
            if (m_standIn) m_standIn->deleteLater();
            return false;
        });
        return m_standIn;
    }
    // The script doesn't wait for the box. One that alerts in a loop would bring the next as soon as the user has closed one.
    void javaScriptAlert(const QUrl&, const QString& text) override {
        static bool isShown = false;
        const uint64_t now = TickCount64(), quiet = now - std::exchange(m_lastAlert, now);
        if (isShown || quiet < kQuietBeforeAlertMs) return;
        isShown = true;
        PostFunction([text = FromQt(text)] {
            AfxMessageBox(text);
            isShown = false;
        });
    }
    // A page that asks whether it may be left would keep its window from following the symbol.
    bool javaScriptConfirm(const QUrl&, const QString& question) override { return question == QObject::tr(kQuestionOnLeaving); }
    bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString&, int, const QString&) override {}

    Gate m_gate, m_newWindow;
    uint64_t m_lastAlert = 0;
    QPointer<QWebEnginePage> m_standIn;
};

class EnginePage : public WebPage, public QObject {
public:
    EnginePage(WebSite& site, QWidget* parent);
    ~EnginePage() override;
    QWidget* Widget() override { return m_view; }

    void Navigate(const QUrl& address) override { Follow(address, false); }
    void Go(int steps) override;
    void Stop() override;
    void SetHtml(const QString& html) override;
    void SetElementHtml(const QString& id, const QString& html) override;

    bool HasFieldFocus() const override {
        return m_view && m_view->focusProxy() && m_view->focusProxy()->testAttribute(Qt::WA_InputMethodEnabled);
    }
    void SelectAll() override { m_page->triggerAction(QWebEnginePage::SelectAll); }
    bool HasSelection() const override { return m_page->hasSelection(); }
    void Copy() override { m_page->triggerAction(QWebEnginePage::Copy); }
    void Find(const WebSearch& search, std::function<void(bool)> done) override;
    void ReadHtml(std::function<void(const QString&)> take) override;
    bool Print(QPrinter& printer) override;

private:
    bool WasClicked(Navigation type);
    bool Admit(const QUrl& address, Navigation type);
    bool Begin(const QUrl& address, bool clicked);
    void Follow(const QUrl& address, bool clicked);
    void OnFinished(bool complete);
    void OnDownload(QWebEngineDownloadItem* download);
    void TellHistory();
    void Run(const char* function, const QJsonArray& arguments = {}, std::function<void(const QVariant&)> take = {});

    WebSite& m_site;
    QPointer<QWebEngineView> m_view;
    QWebEnginePage* m_page;
    QUrl m_wanted;          // by the newest load
    bool m_clicked = false; // the user has begun that load
    QString m_toldMark;     // of the document whose load was told last
    bool m_ending = false;
    unsigned m_loads = 0;
};

EnginePage::EnginePage(WebSite& site, QWidget* parent) : m_site(site) {
    QWebEngineProfile& profile = EngineProfile();
    m_view = new QWebEngineView(parent);
    EndBeforeEngine(*m_view);
    m_page = new GatedPage(
        m_view, [this](const QUrl& address, Navigation type) { return Admit(address, type); },
        [this](const QUrl& address, Navigation type) {
            Follow(address, WasClicked(type));
            return true;
        });
    m_page->settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, site.Options().scripts);
    m_page->settings()->setAttribute(QWebEngineSettings::ShowScrollBars, site.Options().scrollBars);
    m_page->setBackgroundColor(m_view->palette().base().color());
    m_view->setPage(m_page);
    m_view->setContextMenuPolicy(Qt::PreventContextMenu);
    m_view->setAcceptDrops(false); // a dropped file would be shown

    connect(m_page, &QWebEnginePage::loadFinished, this, &EnginePage::OnFinished);
    connect(m_page, &QWebEnginePage::urlChanged, this, &EnginePage::TellHistory);
    connect(m_page, &QWebEnginePage::linkHovered, this, [this](const QString& link) { m_site.Hovered(QUrl(link)); });
    connect(m_page, &QWebEnginePage::titleChanged, this, [this] { // the engine's own title is the address where the page has none
        Run("() => location.protocol == 'chrome-error:' ? '' : document.title", {},
            [this](const QVariant& title) { m_site.Titled(title.toString()); });
    });
    // Left as it comes, the engine would send the server an empty logon again and again.
    connect(m_page, &QWebEnginePage::authenticationRequired, this, [](const QUrl&, QAuthenticator* logon) { *logon = {}; });
    connect(m_page, &QWebEnginePage::proxyAuthenticationRequired, this, [](const QUrl&, QAuthenticator* logon) { *logon = {}; });
    connect(m_page, &QWebEnginePage::renderProcessTerminated, this, [this](QWebEnginePage::RenderProcessTerminationStatus status) {
        if (status != QWebEnginePage::NormalTerminationStatus) m_site.Failed(m_wanted, "The process that showed it has ended.");
    });
    connect(&profile, &QWebEngineProfile::downloadRequested, this, &EnginePage::OnDownload);
}

EnginePage::~EnginePage() {
    m_ending = true;
    if (m_view) m_page->disconnect(this);
    delete m_view;
}

// Scripts of the application's world run even while the page's own are off, and the page can't reach them.
void EnginePage::Run(const char* function, const QJsonArray& arguments, std::function<void(const QVariant&)> take) {
    const QString call = QStringLiteral("(%1)(...%2)").arg(QLatin1String(function), QString::fromUtf8(QJsonDocument(arguments).toJson()));
    m_page->runJavaScript(call, QWebEngineScript::ApplicationWorld, [this, take = std::move(take)](const QVariant& answer) {
        if (take && !m_ending && answer.isValid()) take(answer);
    });
}

// A script can follow a link too, and the engine calls that a click.
bool EnginePage::WasClicked(Navigation type) {
    return (type == Navigation::NavigationTypeLinkClicked || type == Navigation::NavigationTypeFormSubmitted) && m_site.TakeClick();
}

bool EnginePage::Admit(const QUrl& address, Navigation type) {
    if (type == Navigation::NavigationTypeTyped) // only this class types, and it has asked
        return IsWebAddress(address) || IsInlineAddress(address);
    const bool followsClick = m_clicked && type == Navigation::NavigationTypeRedirect;
    if (!Begin(address, WasClicked(type))) return false;
    m_clicked |= followsClick;
    return true;
}

bool EnginePage::Begin(const QUrl& address, bool clicked) {
    if (!m_site.MayNavigate(address, clicked)) return false;
    ++m_loads;
    m_wanted = address;
    m_clicked = clicked;
    // Pages that name no colours count on white. The engine takes a ground only before the page is there.
    m_page->setBackgroundColor(IsWebAddress(address) ? QColor(Qt::white) : m_view->palette().base().color());
    return true;
}

void EnginePage::Follow(const QUrl& address, bool clicked) {
    if (Begin(address, clicked)) m_page->load(address);
}

void EnginePage::Go(int steps) {
    m_page->triggerAction(steps < 0 ? QWebEnginePage::Back : steps > 0 ? QWebEnginePage::Forward : QWebEnginePage::Reload);
}

void EnginePage::Stop() {
    ++m_loads;
    m_wanted.clear();
    m_page->triggerAction(QWebEnginePage::Stop);
    m_site.Abandoned();
}

void EnginePage::SetHtml(const QString& html) {
    ++m_loads;
    m_wanted = BlankAddress();
    m_page->setHtml(html);
}

void EnginePage::SetElementHtml(const QString& id, const QString& html) {
    Run("(id, html) => { const element = document.getElementById(id); if (element) element.innerHTML = html; }", {id, html});
}

// The engine says "not complete" alike for a dead server, an error page from a living one, and a load that gave way to another. So the
// document is asked what it is, and marked, so that one that has merely stayed isn't told again.
void EnginePage::OnFinished(bool complete) {
    enum { kMark, kAddress, kIsEmpty, kTitle };
    constexpr char kLook[] = R"(() => {
        window.mark ||= String(Math.random());
        return [window.mark, location.href, !document.body || !document.body.firstChild, document.title];
    })";
    TellHistory();
    Run(kLook, {}, [this, complete, load = m_loads](const QVariant& answer) {
        const QVariantList facts = answer.toList();
        if (load != m_loads || m_wanted.isEmpty() || facts.size() <= kTitle) return;
        const QUrl reached(facts[kAddress].toString());
        const bool isErrorPage = reached.scheme() == u"chrome-error";
        const bool hasStayed = facts[kMark].toString() == m_toldMark || (reached == BlankAddress() && m_wanted != reached);
        if ((!complete || isErrorPage) && hasStayed) return;
        m_toldMark = facts[kMark].toString();
        m_clicked = false;
        if (isErrorPage || (!complete && facts[kIsEmpty].toBool()))
            return m_site.Failed(m_wanted, "The server does not answer, or has no such page.");
        m_site.Titled(facts[kTitle].toString());
        m_site.Loaded(IsWebAddress(reached) ? reached : BlankAddress());
    });
}

// A download that isn't accepted here is dropped.
void EnginePage::OnDownload(QWebEngineDownloadItem* download) {
    if (download->page() != m_page) return;
    if (std::exchange(m_clicked, false) || m_site.TakeClick()) ShellOpen(download->url().toEncoded().toStdString());
    m_site.Abandoned();
}

void EnginePage::TellHistory() { m_site.HistoryChanged(m_page->history()->canGoBack(), m_page->history()->canGoForward()); }

void EnginePage::Find(const WebSearch& search, std::function<void(bool)> done) {
    constexpr bool kWrapAround = true;
    Run("(...search) => window.find(...search)", {search.text, search.matchCase, !search.down, kWrapAround, search.wholeWord},
        [done = std::move(done)](const QVariant& found) { done(found.toBool()); });
}

void EnginePage::ReadHtml(std::function<void(const QString&)> take) {
    Run("() => document.documentElement.outerHTML", {},
        [take = std::move(take)](const QVariant& html) { take(QStringLiteral("<!DOCTYPE html>\n") + html.toString()); });
}

bool EnginePage::Print(QPrinter& printer) {
    QEventLoop loop;
    std::optional<bool> printed;
    const auto end = [&](bool done) {
        printed = done;
        loop.quit();
    };
    if (printer.paintEngine()->type() == QPaintEngine::Pdf && !printer.outputFileName().isEmpty()) { // its text can be searched and copied
        QObject::connect(m_page, &QWebEnginePage::pdfPrintingFinished, &loop, [&](const QString&, bool done) { end(done); });
        m_page->printToPdf(printer.outputFileName(), printer.pageLayout());
    } else {
        constexpr int kDotsPerInch = 300; // the engine prints a picture of each page, which takes seconds at a printer's own resolution
        printer.setResolution(std::min(printer.resolution(), kDotsPerInch));
        m_page->print(&printer, end);
    }
    while (!printed) loop.exec(QEventLoop::ExcludeUserInputEvents);
    return *printed;
}

} // namespace

extern "C" WebPage* MakeEnginePage(WebSite& site, QWidget* parent) { return new EnginePage(site, parent); }
