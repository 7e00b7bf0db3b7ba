#include "platform/ui/web/WebPeer.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/printing/PrinterJobs.h"
#include "platform/ui/web/PlainPage.h"
#include "platform/ui/web/RecordedPage.h"

#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPrinter>
#include <QStackedLayout>

namespace {

constexpr char kEngineModule[] = "webengine.dll";
constexpr int kNoticeMargin = 24;
constexpr int kClickLastsMs = 5000;

std::string TextOf(const QUrl& address) { return address.toEncoded().toStdString(); }

bool IsRecording() {
    const char* maker = std::getenv("RAVOLT_WEB");
    return maker && std::string_view(maker) == "record";
}

// The module stays for good: the engine can't be ended and started again.
EnginePageMaker* Engine() {
    static const auto maker = reinterpret_cast<EnginePageMaker*>(FindSymbol(LoadModule(kEngineModule), kEnginePageMaker));
    return maker;
}

// The engine hands keys that its page didn't use to the widget around it, where they end.
class KeyEnd : public QWidget {
public:
    using QWidget::QWidget;

private:
    void keyPressEvent(QKeyEvent*) override {}
};

} // namespace

WebPeer::WebPeer(CWnd& wnd, WebOptions options, WebListener* listener)
    : ControlPeer(wnd), m_options(std::move(options)), m_listener(listener) {}

WebPeer::~WebPeer() = default;

QWidget* WebPeer::MakeWidget(const CREATESTRUCT&, QWidget* around) {
    auto* frame = new KeyEnd(around);
    const bool hasEngine = !IsRecording() && m_options.maker == WebMaker::Engine && Engine();
    if (m_options.maker == WebMaker::Engine) m_options.folder.clear();
    WebSite& site = *this;
    if (hasEngine)
        m_page.reset(Engine()(site, frame));
    else if (IsRecording())
        m_page = std::make_unique<RecordedPage>(site, frame);
    else
        m_page = std::make_unique<PlainPage>(site, frame);

    m_notice = new QLabel(frame);
    m_notice->setTextFormat(Qt::PlainText);
    m_notice->setAlignment(Qt::AlignCenter);
    m_notice->setWordWrap(true);
    m_notice->setMargin(kNoticeMargin);
    m_notice->setBackgroundRole(QPalette::Base);
    m_notice->setAutoFillBackground(true);

    auto* layers = new QStackedLayout(frame);
    layers->setSizeConstraint(QLayout::SetNoConstraint);
    layers->setStackingMode(QStackedLayout::StackAll);
    layers->addWidget(m_page->Widget());
    layers->addWidget(m_notice);
    m_notice->hide();
    frame->setFocusProxy(m_page->Widget());
    return frame;
}

LRESULT WebPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == kFindMessage) {
        OnFind(lParam);
        return 0;
    }
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_DESTROY:
        if (CWnd* dialog = CWnd::FromWindowHandle(m_findDialog)) dialog->DestroyWindow();
        break;
    case WM_CONTEXTMENU:
        if (!m_options.contextMenu) return WindowPeer::Default(message, wParam, lParam);
        ShowMenu(lParam);
        return 0;
    case WM_LBUTTONUP:
    case WM_MBUTTONUP: m_clickTime = GetTickCount(); break;
    case WM_CHAR:
        if (wParam == VK_RETURN) m_clickTime = GetTickCount();
        // The engine would give a character back so late that the next ones overtake it.
        if (wParam > ' ' && !m_page->HasFieldFocus()) return Wnd().GetParent()->SendMessage(WM_CHAR, wParam, lParam);
        break;
    }
    return ControlPeer::Default(message, wParam, lParam);
}

// ---- Loading

// True behind the dialog of a command, which was given for the page that is shown: the next one waits.
bool WebPeer::WaitsForDialog(std::function<void()> load) {
    if (m_inCommand) m_nextLoad = std::move(load);
    return m_inCommand;
}

void WebPeer::Navigate(const std::string& text) {
    if (WaitsForDialog([this, text] { Navigate(text); })) return;
    const bool isPath = !m_options.folder.empty() && text.starts_with('/');
    const std::string typed = (CompareNoCase(Trim(text).substr(0, 4), "www.") == 0 ? "https://" : "") + Trim(text);
    const QUrl address = isPath ? QUrl::fromLocalFile(QString::fromStdString(NativePath(text))) : QUrl(ToQt(typed));
    if (MayShow(address)) return m_page->Navigate(address);
    m_page->Stop();
    m_state = WebState::Loading;
    const char* why = isPath                ? "The file is missing."
                      : address.port() == 0 ? "The server does not answer."
                                            : "Only addresses that begin with http:// or https:// are opened.";
    QTimer::singleShot(0, m_widget, [this, address, why, load = ++m_loads] {
        if (load == m_loads) Failed(address, why);
    });
}

void WebPeer::WalkHistory(int steps) {
    if (!m_options.history) return;
    if (WebListener* listener = LiveListener()) listener->OnWalkHistory();
    m_page->Go(steps);
}

void WebPeer::SetHtml(const std::string& html) {
    if (WaitsForDialog([this, html] { SetHtml(html); })) return;
    ++m_loads;
    m_state = WebState::Loading;
    m_page->SetHtml(ToQt(html));
}

bool WebPeer::MayShow(const QUrl& address) const {
    if (IsWebAddress(address)) return address.isValid() && !address.host().isEmpty();
    return address == BlankAddress() || ReadFileWithin(m_options.folder, address);
}

bool WebPeer::MayNavigate(const QUrl& address, bool clicked) {
    const bool showable = MayShow(address);
    if (!showable && !clicked) return false;
    if (WebListener* listener = LiveListener(); listener && !listener->OnBeforeNavigate(TextOf(address), clicked)) return false;
    if (address.scheme() == u"mailto") ShellOpen(TextOf(address));
    if (!showable) return false;
    ++m_loads;
    m_state = WebState::Loading;
    return true;
}

bool WebPeer::TakeClick() {
    const auto time = std::exchange(m_clickTime, {});
    return time && TickDiff(GetTickCount(), *time) < kClickLastsMs;
}

void WebPeer::EndLoad(const QUrl& address, const std::string& failure) {
    m_state = WebState::Complete;
    m_location = TextOf(address);
    m_failure = failure;
    m_notice->setText(ToQt(failure));
    m_notice->setVisible(!failure.empty());
    m_notice->raise();
    PostFunction([] {}); // toolbars follow in the idle pass, which the engine's own events don't bring about
}

void WebPeer::Loaded(const QUrl& address) {
    EndLoad(address, "");
    if (WebListener* listener = LiveListener()) listener->OnNavigateComplete(TextOf(address));
    if (WebListener* listener = LiveListener()) listener->OnDocumentComplete(TextOf(address));
}

// The text names the server only, as the rest of an address may hold a password.
void WebPeer::Failed(const QUrl& address, const std::string& why) {
    const std::string server = IsWebAddress(address) && !address.host().isEmpty() ? " from " + FromQt(address.host()) : "";
    EndLoad(address, Format("The page%s could not be loaded.\n%s", server, why));
    Titled({});
    if (WebListener* listener = LiveListener()) listener->OnNavigateError(TextOf(address));
}

void WebPeer::Abandoned() { m_state = m_location.empty() ? WebState::Empty : WebState::Complete; }

void WebPeer::Hovered(const QUrl& link) {
    if (WebListener* listener = LiveListener()) listener->OnStatusText(TextOf(link));
}

void WebPeer::Titled(const QString& title) {
    if (std::exchange(m_title, FromQt(title)) == m_title) return;
    if (WebListener* listener = LiveListener()) listener->OnTitleChange(FromQt(title));
}

void WebPeer::HistoryChanged(bool back, bool forward) {
    if (!m_options.history || (back == m_back && forward == m_forward)) return;
    m_back = back;
    m_forward = forward;
    if (WebListener* listener = LiveListener()) listener->OnCommandState(back, forward);
}

// ---- Commands

void WebPeer::ShowMenu(LPARAM screen) {
    auto* menu = new QMenu(m_widget);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(QStringLiteral("&Back"), [this] { WalkHistory(-1); })->setEnabled(m_back);
    menu->addAction(QStringLiteral("&Forward"), [this] { WalkHistory(1); })->setEnabled(m_forward);
    menu->addAction(QStringLiteral("&Refresh"), [this] { m_page->Go(0); })->setEnabled(m_location != CWebView::kBlank);
    menu->addSeparator();
    menu->addAction(QStringLiteral("&Copy"), [this] { m_page->Copy(); })->setEnabled(m_page->HasSelection());
    menu->addAction(QStringLiteral("Select &All"), [this] { m_page->SelectAll(); });
    const QPoint at{int16_t(LOWORD(uintptr_t(screen))), int16_t(HIWORD(uintptr_t(screen)))};
    menu->popup(at == QPoint(-1, -1) ? m_widget->mapToGlobal(m_widget->rect().center()) : at);
}

void WebPeer::Exec(WebCommand command, const std::string& name) {
    if (auto* recorder = dynamic_cast<WebRecorder*>(m_page.get())) return recorder->commands.push_back({command, name});
    const HWND self = m_handle;
    m_inCommand = true;
    Run(command, name);
    if (!Of(self)) return;
    m_inCommand = false;
    if (const auto load = std::exchange(m_nextLoad, {})) load();
}

void WebPeer::Run(WebCommand command, const std::string& name) {
    switch (command) {
    case WebCommand::Print: return Print();
    case WebCommand::PrintPreview: return Preview();
    case WebCommand::SaveAs: return SaveAs(name);
    case WebCommand::Find: return OpenFind();
    case WebCommand::SelectAll: return m_page->SelectAll();
    }
}

// Dialogs run the loop, in which the window can go.
void WebPeer::Print() {
    PrintWithToolkit(Wnd().GetTopLevelParent(), [this, self = m_handle](QPrinter& printer) { return !Of(self) || m_page->Print(printer); });
}

void WebPeer::Preview() {
    constexpr int kPages = 20, kDotsPerInch = 120; // of a filing with hundreds of pages the engine would paint pictures for minutes
    const HWND self = m_handle;
    const bool print = PreviewWithToolkit(&Wnd(), m_title, [this, self](QPrinter& printer) {
        printer.setFromTo(1, kPages);
        printer.setResolution(kDotsPerInch);
        if (Of(self)) std::ignore = m_page->Print(printer);
    });
    if (print && Of(self)) Print();
}

void WebPeer::SaveAs(const std::string& name) {
    static std::string lastFolder; // several pages are saved side by side
    const HWND self = m_handle;
    CFileDialog dialog(FALSE, "html", SafeFileName(name.empty() ? m_title : name), OFN_OVERWRITEPROMPT, "Web Pages|*.html;*.htm||", &Wnd());
    dialog.m_folder = lastFolder;
    if (dialog.DoModal() != IDOK || !Of(self)) return;
    lastFolder = dialog.GetFolderPath();
    m_page->ReadHtml([path = dialog.GetPathName()](const QString& html) {
        const std::string text = "\xEF\xBB\xBF" + html.toStdString(); // the mark outweighs the page's own word on its coding
        if (!WriteWholeFile(path, text)) PostFunction([path] { AfxMessageBox(Format("The page could not be saved as %s.", path)); });
    });
}

void WebPeer::OpenFind() {
    if (CWnd* open = CWnd::FromWindowHandle(m_findDialog)) {
        open->SetActiveWindow();
        return;
    }
    auto* dialog = new CFindReplaceDialog; // deletes itself with its window
    if (!dialog->Create(m_sought, FR_DOWN, &Wnd())) return;
    dialog->SetOwner(&Wnd());
    dialog->ShowWindow(SW_SHOW);
    m_findDialog = dialog->m_hWnd;
}

void WebPeer::OnFind(LPARAM sender) {
    const auto* dialog = dynamic_cast<CFindReplaceDialog*>(CWnd::FromWindowHandle(m_findDialog));
    if (dialog && LPARAM(dialog) == sender) Find(*dialog);
}

void WebPeer::Find(const CFindReplaceDialog& dialog) {
    m_sought = dialog.GetFindString();
    m_page->Find({ToQt(m_sought), dialog.SearchDown(), dialog.MatchCase(), dialog.MatchWholeWord()}, [sought = m_sought](bool found) {
        if (!found) PostFunction([sought] { AfxMessageBox(Format("Cannot find \"%s\".", sought)); });
    });
}
