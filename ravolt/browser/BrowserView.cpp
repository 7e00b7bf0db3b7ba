#include "ravolt/browser/BrowserView.h"

#include "client/include/Formula.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LinkList.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/NewsSources.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/base/PreferenceTable.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/browser/BrowserCommands.h"
#include "ravolt/browser/DlgBrowserProperties.h"

namespace {

constexpr DWORD kHelpTopic = 13;
constexpr UINT kWebControl = 100;
constexpr UINT kTimerRetry = 2, kRetryMs = 3000;
constexpr UINT kRenewLookupMs = 5000;
constexpr int kSmallestPage = 5;
constexpr size_t kLongestExpression = 259;
constexpr auto kSymbolOnly = uint32_t(PageValue::BareSymbol);

std::string HomePage(const char* fallback) { return Prefs().m_strHomePage.empty() ? NamedUrl(fallback) : Prefs().m_strHomePage; }

} // namespace

// What the three kinds differ in.
struct CMSBrowserView::Kind {
    ChildWindowKind kind;
    const char* name;
    const char* firstPage; // among the named addresses, like the next; null: the home page
    const char* homePage;  // unless the user has chosen one
    LinkList links;
    UINT firstLinkCommand;
};

CMSBrowserView::Kind& CMSBrowserView::RowOf(ChildWindowKind kind) {
    // clang-format off
    static Kind kinds[] = {
        {kBrowserWindow,      "Browser",             nullptr,                    "HEADLINES",           LinkList({kBrowserLinks}),                     ID_BROWSER_URL_FIRST},
        {kHeadlinesWindow,    "Streaming Headlines", "STREAMINGHEADLINE_S",      "STREAMINGHEADLINE_S", LinkList({kBrowserLinks}),                     ID_BROWSER_URL_FIRST},
        {kMessageBoardWindow, "Message Board",       "MESSAGE_BOARD_MESSAGES_S", "HEADLINES",           LinkList({kMessageBoardLinks, kBrowserLinks}), ID_MESSAGE_BOARD_URL_FIRST},
    };
    // clang-format on
    return *std::ranges::find(kinds, kind, &Kind::kind);
}

CMSBrowserView::CMSBrowserView(ChildWindowKind kind)
    : m_kind(RowOf(kind)), m_page{m_kind.firstPage ? NamedUrl(m_kind.firstPage) : HomePage(m_kind.homePage), kSymbolOnly} {
    BindCommands();
}

// ---- The window

BOOL CMSBrowserView::PreCreateWindow(CREATESTRUCT& create) {
    if (!CQView::PreCreateWindow(create)) return FALSE;
    create.dwExStyle &= ~DWORD(WS_EX_CLIENTEDGE);
    return TRUE;
}

int CMSBrowserView::OnCreate(CREATESTRUCT& create) {
    if (CQView::OnCreate(create) == -1) return -1;
    std::ignore = m_web.Create(GetClientRect(), this, kWebControl); // OnDraw tells a failure
    return 0;
}

void CMSBrowserView::OnDestroy() {
    m_lookup.Cancel();
    CQView::OnDestroy();
}

void CMSBrowserView::OnSize(UINT kind, int cx, int cy) {
    CQView::OnSize(kind, cx, cy);
    if (m_web.m_hWnd) m_web.MoveWindow(0, 0, std::max(cx, kSmallestPage), std::max(cy, kSmallestPage));
}

BOOL CMSBrowserView::OnEraseBkgnd(CDC& dc) { return m_web.m_hWnd ? TRUE : CQView::OnEraseBkgnd(dc); }

void CMSBrowserView::OnDraw(CDC& dc) {
    if (!m_web.m_hWnd) DrawNotice(dc, GetClientRect(), "The web view could not be started.");
}

void CMSBrowserView::OnSetFocus(CWnd* old) {
    CQView::OnSetFocus(old);
    m_web.SetFocus();
}

void CMSBrowserView::OnChar(UINT character, UINT, UINT) {
    if (!IsKeyPressed(VK_CONTROL) && !IsKeyPressed(VK_MENU)) Frame().ForwardKeyToToolbar(character);
}

BOOL CMSBrowserView::PreTranslateMessage(MSG& message) {
    constexpr UINT kF5 = VK_F1 + 4;
    if (message.message != WM_KEYDOWN || message.wParam != kF5) return CQView::PreTranslateMessage(message);
    OnBrowserRefresh();
    return TRUE;
}

BOOL CMSBrowserView::OnHelpInfo(HELPINFO&) {
    WinHelp(kHelpTopic);
    return TRUE;
}

// ---- What the frame asks

ChildWindowKind CMSBrowserView::GetKind() const { return m_kind.kind; }

bool CMSBrowserView::Initialize(bool restoring) {
    if (auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame())) {
        auto button = std::make_unique<CBC4State>(LinkButton::Symbol);
        m_linkButton = button.get();
        frame->AddCaptionButton(std::move(button));
    }
    if (std::string symbol; Frame().GetToolbarExpression(symbol, false, false)) m_symbol = symbol;
    const auto* document = dynamic_cast<EDocument*>(GetDocument());
    if (const std::string text = document ? document->GetExpression() : ""; !text.empty()) {
        const size_t blank = text.find(' ');
        const bool hasSymbol = blank != text.npos;
        m_page = {text.substr(0, blank), hasSymbol ? kSymbolOnly : 0};
        if (hasSymbol) m_symbol = text.substr(blank + 1);
        SetLink(hasSymbol ? kLinkWhenActive : kLinkNever);
    }
    if (!restoring) LoadPage();
    return true;
}

bool CMSBrowserView::SkipState(StreamData& stream) {
    if (m_kind.kind == kMessageBoardWindow) return false;
    const StreamBlock skipped(stream);
    m_page.text = NamedUrl("DOWNLOAD_INDEX");
    LoadPage();
    return true;
}

bool CMSBrowserView::RefreshView() {
    if (m_kind.kind == kMessageBoardWindow) return false;
    Invalidate();
    return true;
}

void CMSBrowserView::OnCaptionButton(CaptionBarControl& button) {
    if (&button == m_linkButton) m_link = button.GetState();
}

void CMSBrowserView::SetLink(int32_t link) {
    m_link = link == kLinkWhenActive || link == kLinkAlways ? link : kLinkNever;
    if (m_linkButton) m_linkButton->SetState(m_link);
}

void CMSBrowserView::FollowSymbol(const std::string& expression) {
    const bool follows = m_link == kLinkAlways || (m_link == kLinkWhenActive && Frame().IsTopView(this));
    if (!m_page.kinds || !follows) return;
    const std::string symbol = Trim(MappedSymbol(SymbolPart(expression.substr(0, kLongestExpression))));
    if (symbol.empty() || symbol == m_symbol) return;
    if (m_symbolBefore.empty()) m_symbolBefore = m_symbol;
    m_symbol = symbol;
    m_serviceSymbol.clear();
    ShowPage(m_page);
}

void CMSBrowserView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    CQView::OnActivateView(activate, active, inactive);
    if (activate && m_page.NeedsSymbol() && !m_isNewsSource && !m_symbol.empty()) Frame().ShowExpressionInToolbar(m_symbol);
}

void CMSBrowserView::SaveState(StreamData& stream) const {
    const StreamBlock block(stream);
    stream.PutLong(m_link);
    stream.PutString(m_symbol);
    stream.PutString(m_page.text);
    stream.PutDWord(m_page.kinds);
    if (m_kind.kind != kHeadlinesWindow) stream.PutLong(int32_t(0)); // reserved
}

bool CMSBrowserView::LoadState(StreamData& stream) {
    const StreamBlock block(stream);
    SetLink(stream.GetLong());
    m_symbol = stream.GetString();
    m_serviceSymbol.clear();
    m_symbolBefore.clear();
    m_page.text = stream.GetString();
    m_page.kinds = stream.GetDWord();
    LoadPage();
    return true;
}

// ---- Loading

void CMSBrowserView::ShowPage(PageAddress page) {
    m_page = std::move(page);
    Frame().MarkWorkspaceDirty();
    LoadPage();
}

void CMSBrowserView::LoadPage() {
    m_lookup.Cancel();
    if (m_symbol.empty()) m_symbol = NamedUrl("DEFAULT_DEMO_EXPR");
    const bool isHeadlines = m_kind.kind == kHeadlinesWindow;
    const auto wholeFeed = isHeadlines ? WholeFeedOf(m_symbol) : std::nullopt;
    m_isNewsSource = wholeFeed.has_value();
    if (wholeFeed) m_symbol = *wholeFeed;
    UpdateCaption();
    const bool isFormula = IsFormula(m_symbol.c_str()); // the service would name it by its first symbol
    if (isFormula) m_serviceSymbol = m_symbol;
    if (wholeFeed || isFormula || !m_page.NeedsSymbol()) return NavigateWithParameters();
    m_lookup.Ask(m_symbol, isHeadlines ? kRenewLookupMs : 0, [this](const SymbolLookup::Answer& answer) {
        if (answer.isUnknown && !m_symbolBefore.empty() && !Frame().IsTopView(this)) { // as the other linked windows do
            m_symbol = std::exchange(m_symbolBefore, {});
            return LoadPage();
        }
        if (!answer.name.empty()) m_symbol = m_serviceSymbol = answer.name;
        NavigateWithParameters();
    });
}

// A page about a formula is one about its symbols.
std::string CMSBrowserView::AskedSymbol() const {
    if (!IsFormula(m_symbol.c_str())) return m_symbol;
    std::string list;
    for (const std::string& symbol : SymbolsOf(m_symbol)) list += (list.empty() ? "" : ",") + IndexPrefixToDollar(symbol);
    return list;
}

void CMSBrowserView::NavigateWithParameters() {
    const bool logsOn = m_kind.kind == kHeadlinesWindow;
    const std::string request =
        RequestAddress(m_page.For(AskedSymbol(), m_isNewsSource), logsOn ? std::optional(Frame().ArkwellUser()) : std::nullopt);
    if (logsOn) E_LOG("StreamingHeadlineView: Navigating to %s\r\n", WithoutPasswords(request));
    m_userLeads = m_walksHistory = false;
    m_symbolBefore.clear();
    m_web.Navigate(request);
    UpdateCaption();
}

void CMSBrowserView::UpdateCaption() {
    std::string caption = m_web.GetTitle().empty() ? m_kind.name : m_web.GetTitle();
    if (m_page.Has(PageValue::BareSymbol)) {
        switch (m_serviceSymbol.empty() ? 0 : Prefs().m_nChildWindowTitleFormat) {
        case 2:
        case 3:
        case 5: caption = m_serviceSymbol; break;
        case 4:
        case 6: caption = GetSymbolWithoutPrefix(m_serviceSymbol); break;
        default: caption = Format("%s [%s]", caption, m_symbol);
        }
    }
    if (GetDocument()) GetDocument()->SetTitle(WithoutPasswords(caption));
}

// ---- What the page tells

// A market that was started anew has another port, and a stranger may have its old one.
bool CMSBrowserView::OnBeforeNavigate(const std::string& address, bool clicked) {
    KillTimer(kTimerRetry);
    m_userLeads |= clicked;
    if (clicked) m_walksHistory = false;
    const std::string moved = FollowMarket(address);
    if (moved != address) SetTimer(kTimerRetry, 0, [this, moved] { m_web.Navigate(std::string(moved)); });
    return moved == address;
}

void CMSBrowserView::OnNavigateError(const std::string& address) {
    if (IsMarketAddress(address)) SetTimer(kTimerRetry, kRetryMs, [this, address] { m_web.Navigate(FollowMarket(address)); });
}

void CMSBrowserView::OnNavigateComplete(const std::string& address) {
    for (const auto& link : m_kind.links.Links()) {
        const PageAddress listed{link.url, link.arguments};
        if (const auto firstValue = listed.Match(address)) return TakeListedPage(listed, WithoutPasswords(*firstValue));
    }
    // A story names no symbol: back at it, the window has the one again for which it was opened.
    std::string& symbol = m_symbolsOfStories[address];
    if (!m_walksHistory || symbol.empty()) symbol = m_symbol;
    if (symbol == m_symbol) return;
    TakeSymbol(symbol);
    Frame().MarkWorkspaceDirty();
    UpdateCaption();
}

void CMSBrowserView::TakeSymbol(const std::string& symbol) {
    m_symbol = symbol;
    m_serviceSymbol.clear();
    if (Frame().IsTopView(this)) Frame().ShowExpressionInToolbar(m_symbol);
}

// The window goes on following its symbol with the page that the user has come to. That page may be about another symbol.
void CMSBrowserView::TakeListedPage(const PageAddress& page, const std::string& firstValue) {
    const bool namesSymbol = page.KindOf(0) == PageValue::BareSymbol || page.KindOf(0) == PageValue::Symbol;
    const bool isOther = namesSymbol && (m_userLeads || !m_page.NeedsSymbol()) && !firstValue.empty()
                         && IndexPrefixToDollar(firstValue) != IndexPrefixToDollar(AskedSymbol());
    if (!isOther && page == m_page) return;
    if (isOther) TakeSymbol(firstValue);
    m_page = page;
    Frame().MarkWorkspaceDirty();
    UpdateCaption();
}

void CMSBrowserView::OnStatusText(const std::string& text) { Frame().SetNote(WithoutPasswords(text)); }

void CMSBrowserView::OnCommandState(bool back, bool forward) {
    m_canGoBack = back;
    m_canGoForward = forward;
}

// ---- Commands

void CMSBrowserView::BindCommands() {
    OnCommand(ID_BROWSER_BACK, &CMSBrowserView::OnBrowserBack);
    OnCommand(ID_BROWSER_FORWARD, &CMSBrowserView::OnBrowserForward);
    OnCommand(ID_BROWSER_REFRESH, &CMSBrowserView::OnBrowserRefresh);
    OnCommand(ID_BROWSER_HOME, &CMSBrowserView::OnHomePage);
    OnCommand(ID_BROWSER_BROKER, &CMSBrowserView::OnBrokerPage);
    OnCommand(ID_BROWSER_PREFERENCES, &CMSBrowserView::OnPreferences);
    OnCommand(ID_FILE_PRINT, &CMSBrowserView::OnPrintPage);
    OnCommandRange(m_kind.firstLinkCommand, m_kind.firstLinkCommand + kMostLinks - 1, &CMSBrowserView::OnUrlListCommand);
    OnUpdateCommand(ID_BROWSER_URLS_PLACEHOLDER, &CMSBrowserView::OnUpdateUrlList);
    BindUpdate(ID_BROWSER_BACK, ID_BROWSER_BACK, [this](CCmdUI& ui) { ui.Enable(m_canGoBack); });
    BindUpdate(ID_BROWSER_FORWARD, ID_BROWSER_FORWARD, [this](CCmdUI& ui) { ui.Enable(m_canGoForward); });
    BindUpdate(ID_FILE_PRINT, ID_FILE_PRINT, [](CCmdUI& ui) {
        ui.Enable();
        ui.SetText("&Print Browser...\tCtrl+P");
    });
}

void CMSBrowserView::OnBrowserBack() {
    m_web.GoBack();
    E_LOG("Back: %s\n", WithoutPasswords(m_web.GetLocationURL()));
}

void CMSBrowserView::OnBrowserForward() {
    m_web.GoForward();
    E_LOG("Forward: %s\n", WithoutPasswords(m_web.GetLocationURL()));
}

void CMSBrowserView::OnBrowserRefresh() {
    m_web.Refresh();
    E_LOG("Refresh: %s\n", WithoutPasswords(m_web.GetLocationURL()));
}

void CMSBrowserView::OnHomePage() { ShowPage({HomePage(m_kind.homePage), kSymbolOnly}); }

void CMSBrowserView::OnBrokerPage() {
    if (std::string address; GetBrokerPageUrl(address) && !address.empty()) return ShowPage({address, kSymbolOnly});
    AfxMessageBox("No broker page specified in preferences.\nWould you like to change your preferences?");
}

void CMSBrowserView::OnPreferences() {
    CDlgBrowserProperties dialog(this);
    dialog.m_pages.home = HomePage("HEADLINES");
    GetBrokerPageUrl(dialog.m_pages.broker);
    const CDlgBrowserProperties::Pages before = dialog.m_pages;
    if (dialog.DoModal() != IDOK) return;
    if (dialog.m_pages.home != before.home) {
        Prefs().m_strHomePage = dialog.m_pages.home;
        StorePreference(&Preferences::m_strHomePage);
    }
    if (dialog.m_pages.broker != before.broker && !StoreBrokerPageUrl(dialog.m_pages.broker))
        AfxMessageBox("The broker page could not be saved.");
}

void CMSBrowserView::OnPrintPage() { m_web.Exec(WebCommand::Print); }

void CMSBrowserView::OnUpdateUrlList(CCmdUI& ui) {
    CMenu* menu = MenuOf(ui);
    if (!menu) return ui.Enable();
    menu->DeleteMenu(ID_BROWSER_URLS_PLACEHOLDER);
    m_kind.links.AppendTo(*menu, m_kind.firstLinkCommand);
}

void CMSBrowserView::OnUrlListCommand(UINT id) {
    const auto& links = m_kind.links.Links();
    if (const size_t index = id - m_kind.firstLinkCommand; index < links.size() && !links[index].url.empty())
        ShowPage({links[index].url, links[index].arguments});
}
