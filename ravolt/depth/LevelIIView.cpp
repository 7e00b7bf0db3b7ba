// A depth window's life, its symbol and its files.
#include "ravolt/depth/LevelIIView.h"

#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/messages.h"

namespace {

constexpr UINT kScrollBarId = 100, kTimerSecond = 1, kSecondMs = 1000;
constexpr int kPaneColumns = 25, kPaneRows = 3;

// clang-format off
constexpr struct {
    int column, row;
    FieldId field;
} kDefaultPane[] = {
    {0, 0, Snap::Symbol},
    {0, 1, Snap::Open},      {1, 1, Snap::High},        {2, 1, Snap::Low},   {3, 1, Snap::Last},      {4, 1, Snap::Net},
    {0, 2, Snap::TradeTime}, {1, 2, Snap::TickHistory}, {2, 2, Snap::Ticks}, {3, 2, Snap::TradeSize}, {4, 2, Snap::Volume},
};
// clang-format on

} // namespace

CLevelIIView::CLevelIIView() {
    m_settings.font = s_lastChosenFont;
    m_pane.m_bLayoutItems = false;
    m_pane.ResizeGrid(kPaneColumns, kPaneRows);

    const auto bind = [this](UINT message, auto action) {
        BindMessage(message, [action](WPARAM wParam, LPARAM lParam) {
            action(wParam, lParam);
            return 1;
        });
    };
    bind(WM_QUOTE_PANE_CHANGED, [this](WPARAM, LPARAM) { UpdateTitle(); });
    bind(WM_QUOTE_PANE_FONT, [this](WPARAM, LPARAM) { Relayout(); });
    bind(WM_REFRESH_DEPTH_WINDOWS, [this](WPARAM, LPARAM) { ApplySettings(); });
    bind(WM_DRAW_REFRESHED, [this](WPARAM, LPARAM) { ShowNews(); });
    BindCommands();
}

BOOL CLevelIIView::PreCreateWindow(CREATESTRUCT& create) {
    if (!CQView::PreCreateWindow(create)) return FALSE;
    create.dwExStyle &= ~DWORD(WS_EX_CLIENTEDGE);
    return TRUE;
}

int CLevelIIView::OnCreate(CREATESTRUCT& create) {
    if (CQView::OnCreate(create) == -1 || !m_scrollBar.Create(WS_CHILD | WS_VISIBLE | SBS_VERT, {}, this, kScrollBarId)) return -1;
    m_dropTarget.Register(this);
    ApplySettings();
    return 0;
}

bool CLevelIIView::Initialize(bool restoring) {
    if (auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame())) {
        auto button = std::make_unique<CCBNState>(LinkButton::Symbol);
        m_linkButton = button.get();
        frame->AddCaptionButton(std::move(button));
        frame->SetIcon(LoadIcon(m_kind == kRegionalsWindow ? "regionals" : "market-depth"), FALSE);
    }
    SetTimer(kTimerSecond, kSecondMs, [this] { OnSecond(); });
    FillDefaultPane();
    m_isNew = !restoring;
    if (restoring) return true;

    std::ignore = LoadLayoutFile(DefaultLayoutPath(kLayoutKind)); // most users have none
    const auto* document = dynamic_cast<EDocument*>(GetDocument());
    std::string expression = document ? document->GetExpression() : "";
    if (expression.empty()) Frame().GetToolbarExpression(expression, false, false);
    if (!expression.empty()) ChangeExpr(expression, LastDayOfLinked(Trim(SymbolPart(expression))));
    return true;
}

void CLevelIIView::FillDefaultPane() {
    for (const auto& [column, row, field] : kDefaultPane) m_pane.SetCellField(column, row, field);
}

void CLevelIIView::OnInitialUpdate() {
    CQView::OnInitialUpdate();
    CWnd* frame = GetParentFrame();
    if (!frame || !std::exchange(m_isNew, false)) return;
    const CSize size = frame->GetWindowRect().Size();
    frame->SetWindowPos(nullptr, 0, 0, size.cx / 3 * 2, size.cy, SWP_NOMOVE | SWP_NOZORDER);
}

void CLevelIIView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    CQView::OnActivateView(activate, active, inactive);
    activate ? UpdateToolbar() : Frame().EnableToolbarSymbol(true); // there may be no other window that frees it
}

void CLevelIIView::InvalidateArea(const CRect& client) {
    if (m_hWnd) SafeInvalidateRect(client, FALSE);
}

void CLevelIIView::OnCaptionButton(CaptionBarControl& button) {
    if (&button != m_linkButton) return;
    m_settings.link.m_nSymbolLink = int16_t(button.GetState());
    if (Frame().IsTopView(this)) Frame().EnableToolbarSymbol(!m_settings.link.FollowsOptions());
}

void CLevelIIView::SetSymbolLink(SymbolLink link) {
    m_settings.link.m_nSymbolLink = int16_t(link);
    if (m_linkButton) m_linkButton->SetState(link);
}

bool CLevelIIView::SetCaption(const std::string& text) {
    if (GetDocument()) GetDocument()->SetTitle(text);
    return true;
}

// ---- The symbol

bool CLevelIIView::FollowOption(const std::string& symbol, SymbolLink side) {
    if (m_settings.link.m_nSymbolLink != side) return false;
    ChangeLinkedExpr(symbol, true);
    return true;
}

void CLevelIIView::FollowPair(const std::string& request) {
    if (std::string expression; BuildPairExpression(expression, request, m_settings.pairMode)) ChangeExpr(expression);
}

// A formula with a slip. The charts tell why.
static bool IsRefusedFormula(const std::string& symbol) {
    if (!IsFormula(symbol.c_str())) return false;
    TRecordSet* set = pArkwellClient->CreateTRecordSet((symbol + ",D").c_str());
    if (set) ArkwellClient::DeleteTRecordSet(set);
    return !set && !pArkwellClient->WasRefusedForNow();
}

void CLevelIIView::ChangeLinkedExpr(const std::string& text, bool direct) {
    // An interval alone is meant for the charts.
    const bool isTop = Frame().IsTopView(this);
    if (Trim(SymbolPart(text)).empty() || !m_settings.link.Wants(false, direct, isTop).symbol) return;
    if (!isTop && IsRefusedFormula(SymbolPart(text))) return;
    const bool hasFormula = !m_book.IsOpen() && IsFormula(m_book.Symbol().c_str()); // of a linked chart, which stays with it as well
    const std::string before = hasFormula || m_book.IsKnown() ? m_book.Symbol() : m_symbolBefore;
    ChangeExpr(text, LastDayOfLinked(Trim(SymbolPart(text))));
    if (!isTop) m_symbolBefore = before;
}

bool CLevelIIView::LeaveUnknownSymbol() {
    if (m_symbolBefore.empty() || !m_book.IsNotFound()) return false;
    OpenSymbol(std::string(m_symbolBefore));
    return true;
}

bool CLevelIIView::ChangeExpr(const std::string& text, int32_t storedLastDay) {
    constexpr std::string_view kEcnPrefix = "ISLD:";
    std::string symbol = Trim(text.substr(0, std::min(text.find(','), DepthSettings::kLongestExpression)));
    symbol = Upper(MappedSymbol(symbol));
    if (symbol.starts_with(kEcnPrefix)) symbol = Frame().TranslateSymbol(symbol.substr(kEcnPrefix.size()));
    Frame().MarkWorkspaceDirty();
    return OpenSymbol(symbol, storedLastDay);
}

bool CLevelIIView::OpenSymbol(const std::string& symbol, int32_t storedLastDay) {
    m_symbolBefore.clear();
    const bool opened = m_book.Open(symbol, storedLastDay);
    m_pane.ChangeSymbol(symbol, storedLastDay);
    m_hit = {};
    ScrollTo(0);
    ApplySettings();
    UpdateTitle();
    return opened;
}

void CLevelIIView::OnNews(LevelIISetSorter::News news) {
    if (!m_hWnd) return;
    if (news == LevelIISetSorter::News::Symbol) {
        if (Frame().IsTopView(this)) UpdateToolbar();
        PostMessage(WM_QUOTE_PANE_CHANGED);
    }
    if (!std::exchange(m_newsPosted, true)) PostMessage(WM_DRAW_REFRESHED);
}

void CLevelIIView::OnSecond() {
    m_pane.ExpireFlashes();
    const bool isOver = m_book.IsOpen() && m_book.HasExpired();
    if (isOver) OpenSymbol(m_book.GetExpr(true), m_book.StoredLastDay()); // without sets, whose name means the next contract now
    if (std::exchange(m_wasReady, Frame().IsReady()) != Frame().IsReady()) {
        if (m_wasReady && !m_book.IsOpen()) OpenSymbol(std::string(m_book.Symbol()), m_book.StoredLastDay());
        RepaintRows();
    }
    if (m_book.FollowTime() || m_notice != m_book.WhyEmpty()) ShowNews();
}

void CLevelIIView::UpdateTitle() {
    if (GetDocument() && !m_book.Symbol().empty())
        GetDocument()->SetTitle(Frame().FormatChildWindowTitle(m_book.GetTitle(), m_book.GetExpr(), "", ""));
}

void CLevelIIView::UpdateToolbar() {
    const bool followsOptions = m_settings.link.FollowsOptions();
    if (!m_book.Symbol().empty())
        Frame().ShowExpressionInToolbar(m_book.GetExpr(), {.topViewOnly = followsOptions, .lastDay = m_book.StoredLastDay()});
    Frame().EnableToolbarSymbol(!followsOptions);
}

DROPEFFECT CLevelIIView::OnDragOver(CDataObject& data, DWORD, CPoint) {
    return data.IsDataAvailable(CF_TEXT) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}

BOOL CLevelIIView::OnDrop(CDataObject& data, DROPEFFECT effect, CPoint) {
    const std::string text = Trim(data.GetData(CF_TEXT));
    if (effect != DROPEFFECT_COPY || text.empty()) return FALSE;
    ChangeExpr(text, LastDayOfLinked(Trim(SymbolPart(text))));
    return TRUE;
}

// ---- Workspaces and layouts

void CLevelIIView::Save(StreamData& stream, bool layoutOnly) const {
    m_settings.Save(stream, layoutOnly ? "" : m_book.GetExpr(true), [&] {
        m_pane.Save(stream, false);
        if (!layoutOnly) stream.PutLong(m_book.StoredLastDay());
    });
}

bool CLevelIIView::Load(StreamData& stream, bool layoutOnly) {
    DepthSettings settings = m_settings;
    std::string expression;
    int32_t lastDay = 0;
    const bool sound = settings.Load(stream, expression, [&] {
        m_pane.Load(stream, false);
        lastDay = stream.GetLong();
    });
    if (!sound && layoutOnly) return false;
    m_settings = std::move(settings);
    if (m_linkButton) {
        m_linkButton->SetState(m_settings.link.m_nSymbolLink);
        m_settings.link.m_nSymbolLink = int16_t(m_linkButton->GetState()); // a mode that the button knows
    }
    ApplySettings();
    if (!sound || layoutOnly) return sound;
    ChangeExpr(expression, lastDay);
    if (!expression.empty() && m_settings.link.m_nSymbolLink != kLinkNever) Frame().ShowExpressionInToolbar(expression);
    return true;
}

void CLevelIIView::SaveLayoutFile(const std::string& path) const {
    WriteLayoutFile(path, [this](StreamData& stream) { Save(stream, true); });
}

bool CLevelIIView::LoadLayoutFile(const std::string& path) {
    StreamData stream;
    if (!stream.Open(path, false) || !Load(stream, true)) return false;
    Frame().MarkWorkspaceDirty();
    return true;
}
