#include "ravolt/sheet/SingleQuoteView.h"

#include "platform/core/include/Text.h"
#include "platform/ui/include/Tip.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/PrintPage.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/ImageExport.h"

#include <algorithm>

namespace {

constexpr DWORD kHelpTopic = 9;
constexpr int16_t kVersion = 100;
constexpr int kColumns = 25, kRows = 50;
constexpr int kLongestExpression = 511;
enum Timer : UINT { kTimerFlashes = 1, kTimerRequest = 2 };
constexpr UINT kFlashPeriodMs = 1000, kRequestPeriodMs = 250;

using namespace Snap;
// clang-format off
constexpr FieldId kDefaultGrid[][4] = {
    {Symbol,        TradeExchange, BestBid,              BestAsk},
    {Title,         Spread,        BestBidSize,          BestAskSize},
    {Last,          Net,           BestBidExchange,      BestAskExchange},
    {Open,          NetPercent,    VolumeAtBid,          VolumeAtAsk},
    {High,          TickHistory,   TicksAtBid,           TicksAtAsk},
    {Low,           TickMagnitude, ValueAtBid,           ValueAtAsk},
    {Volume,        TradeSize,     DownVolume,           UpVolume},
    {AverageVolume, DayValue,      DividendYield,        PriceEarnings},
    {Ticks,         UpTicks,       EarningsPerShare,     BlockTrades},
    {InRange,       DownTicks,     EarningsGrowth,       InstitutionalPercent},
    {InYearRange,   Trade2,        CashFlowPerShare,     InsiderPercent},
    {Vwap,          Trade3,        BookValuePerShare,    ShortInterest},
    {MoneyFlow,     Trade4,        SharesOut,            ShortInterestRatio},
    {TickIndex,     Trade5,        MarketCapitalization, Float},
};
// clang-format on
// What each column has room for beside its longest label; the first one holds the title.
constexpr const char* kDefaultValues[] = {"000,000,000,000,000,000", "000,000,000k", "0,000,000.0", "0,000,000.0"};

constexpr struct {
    UINT command, ofPane;
    bool CSingleQuotePane::*checked = nullptr;
} kPaneCommands[] = {
    {ID_FONT, CSingleQuotePane::kFont},
    {ID_COLORS, CSingleQuotePane::kColors},
    {ID_GRID, CSingleQuotePane::kGrid, &CSingleQuotePane::m_bGrid},
    {ID_LEADING_ZEROS, CSingleQuotePane::kLeadingZeros, &CSingleQuotePane::m_bLeadingZeros},
    {ID_ABBREVIATIONS, CSingleQuotePane::kAbbreviations, &CSingleQuotePane::m_bAbbreviations},
    {ID_LAYOUT_LOAD, CSingleQuotePane::kLoadLayout},
    {ID_LAYOUT_SAVE, CSingleQuotePane::kSaveLayout},
};

} // namespace

CSingleQuoteView::CSingleQuoteView() {
    m_pane.m_bNotifyOwner = true;
    m_pane.m_bAbbreviations = false;
    m_pane.ResizeGrid(kColumns, kRows);
    BindMessage(WM_QUOTE_PANE_CHANGED, [this](WPARAM, LPARAM) {
        UpdateCaption();
        return 1;
    });
    BindCommands();
}

void CSingleQuoteView::BindCommands() {
    for (const auto& row : kPaneCommands) {
        BindCommand(row.command, row.command, CN_COMMAND, [this, &row](UINT) {
            m_pane.OnCommand(row.ofPane);
            return TRUE;
        });
        if (row.checked) BindUpdate(row.command, row.command, [this, &row](CCmdUI& ui) { ui.SetCheck(m_pane.*row.checked); });
    }
    BindCommand(CSingleQuotePane::kFirstCommand, CSingleQuotePane::kLastCommand, CN_COMMAND, [this](UINT id) {
        m_pane.OnCommand(id);
        return TRUE;
    });
    BindCommand(ID_EXPORT_IMAGE, ID_EXPORT_IMAGE, CN_COMMAND, [this](UINT) {
        ExportViewImage(*GetParentFrame(), m_pane.GetFont(), m_pane.m_colors.text, m_pane.m_colors.back);
        return TRUE;
    });
    OnCommand<CView>(ID_FILE_PRINT, &CView::OnFilePrint);
}

BOOL CSingleQuoteView::PreCreateWindow(CREATESTRUCT& create) {
    if (!CQView::PreCreateWindow(create)) return FALSE;
    create.dwExStyle &= ~DWORD(WS_EX_CLIENTEDGE);
    return TRUE;
}

int CSingleQuoteView::OnCreate(CREATESTRUCT& create) {
    if (CQView::OnCreate(create) == -1) return -1;
    m_dropTarget.Register(this);
    return 0;
}

bool CSingleQuoteView::Initialize(bool restoring) {
    if (auto* frame = dynamic_cast<CChildFrame*>(GetParentFrame())) {
        auto button = std::make_unique<CCBNState>(LinkButton::Symbol);
        m_linkButton = button.get();
        button->SetState(m_link.m_nSymbolLink);
        frame->AddCaptionButton(std::move(button));
    }
    m_pane.SetRect(GetClientRect());
    SetTimer(kTimerFlashes, kFlashPeriodMs, [this] { m_pane.ExpireFlashes(); });
    if (restoring) return true;

    if (!m_pane.LoadDefaultLayout()) FillDefaultGrid();
    const auto* document = dynamic_cast<EDocument*>(GetDocument());
    std::string expression = document ? document->GetExpression() : "";
    if (expression.empty()) Frame().GetToolbarExpression(expression, false, false);
    if (!expression.empty()) ChangeSymbol(MappedSymbol(expression), LastDayOfLinked(Trim(SymbolPart(expression))));
    return true;
}

void CSingleQuoteView::FillDefaultGrid() {
    m_pane.m_colors.highlightMode = HighlightMode::Background;
    for (int column = 0; column < std::ssize(kDefaultValues); ++column) {
        for (int row = 0; row < std::ssize(kDefaultGrid); ++row) m_pane.SetCellField(column, row, kDefaultGrid[row][column]);
        m_pane.FitColumn(column, kDefaultValues[column]);
    }
}

// ---- The symbol

void CSingleQuoteView::ChangeSymbol(const std::string& text, int32_t storedLastDay) {
    KillTimer(kTimerRequest);
    m_symbolBefore.clear();
    if (m_pane.ChangeSymbol(Trim(SymbolPart(text.substr(0, kLongestExpression))), storedLastDay)) {
        SetTimer(kTimerRequest, kRequestPeriodMs, [this] {
            if (m_pane.CheckRequestPending()) return;
            KillTimer(kTimerRequest);
            if (!m_symbolBefore.empty() && m_pane.GetSet() && m_pane.GetSet()->GetSymbolStatus() == SymbolStatus::NotFound)
                ChangeSymbol(std::string(m_symbolBefore));
        });
    }
    UpdateCaption();
    Frame().MarkWorkspaceDirty();
}

void CSingleQuoteView::FollowSymbol(const std::string& text, bool linked) {
    // An interval alone is meant for the charts.
    if (Trim(SymbolPart(text)).empty()) return;
    const bool isTop = Frame().IsTopView(this);
    if (!m_link.Wants(false, linked, isTop).symbol) return;
    const bool known = m_pane.GetSet() && m_pane.GetSet()->GetSymbolStatus() == SymbolStatus::Known;
    const std::string before = known ? m_pane.GetExpr() : m_symbolBefore;
    ChangeSymbol(MappedSymbol(text), LastDayOfLinked(Trim(SymbolPart(text))));
    if (!isTop) m_symbolBefore = before;
}

void CSingleQuoteView::UpdateCaption() {
    const std::string expression = m_pane.GetExpr();
    if (GetDocument() && !expression.empty())
        GetDocument()->SetTitle(Frame().FormatChildWindowTitle(m_pane.GetTitle(), expression, "", ""));
}

bool CSingleQuoteView::FollowOption(const std::string& symbol, SymbolLink side) {
    if (m_link.m_nSymbolLink != side) return false;
    FollowSymbol(symbol, true);
    return true;
}

void CSingleQuoteView::OnCaptionButton(CaptionBarControl& button) {
    if (&button == m_linkButton) m_link.m_nSymbolLink = int16_t(button.GetState());
}

void CSingleQuoteView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    CQView::OnActivateView(activate, active, inactive);
    if (!activate) return;
    if (const std::string expression = m_pane.GetExpr(); !expression.empty())
        Frame().ShowExpressionInToolbar(expression, {.lastDay = m_pane.StoredLastDay()});
    Frame().EnableToolbarSymbol(true);
}

void CSingleQuoteView::OnChar(UINT character, UINT, UINT) { Frame().ForwardKeyToToolbar(character); }

DROPEFFECT CSingleQuoteView::OnDragOver(CDataObject& data, DWORD, CPoint) {
    return data.IsDataAvailable(CF_TEXT) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}

BOOL CSingleQuoteView::OnDrop(CDataObject& data, DROPEFFECT effect, CPoint) {
    const std::string text = Trim(data.GetData(CF_TEXT));
    if (effect != DROPEFFECT_COPY || text.empty()) return FALSE;
    ChangeSymbol(text, LastDayOfLinked(Trim(SymbolPart(text))));
    return TRUE;
}

// ---- The window

void CSingleQuoteView::OnSize(UINT kind, int cx, int cy) {
    CQView::OnSize(kind, cx, cy);
    m_pane.SetRect({0, 0, cx, cy});
}

void CSingleQuoteView::InvalidateArea(const CRect& client) {
    if (m_hWnd) SafeInvalidateRect(client, FALSE);
}

void CSingleQuoteView::OnContextMenu(CWnd*, CPoint screen) {
    const bool byKey = screen == CPoint(-1, -1);
    ScreenToClient(screen);
    m_pane.ShowContextMenu(byKey ? CPoint(0, 0) : screen);
}

void CSingleQuoteView::OnMouseMove(UINT flags, CPoint point) {
    SetTip(*this, m_pane.HintAt(point));
    m_pane.HandleMouseMove(flags, point);
}

BOOL CSingleQuoteView::OnHelpInfo(HELPINFO&) {
    WinHelp(kHelpTopic);
    return TRUE;
}

BOOL CSingleQuoteView::OnPreparePrinting(CPrintInfo& info) {
    info.SetMaxPage(1);
    return DoPreparePrinting(info);
}

void CSingleQuoteView::OnPrint(CDC& dc, CPrintInfo&) {
    PrintPage(dc, GetDocument() ? GetDocument()->GetTitle() : "", GetClientRect().Size(), [this](CDC& page) { m_pane.Draw(page); });
}

// ---- Workspaces

void CSingleQuoteView::SaveState(StreamData& stream) const {
    {
        const StreamBlock link(stream);
        stream.PutShort(m_link.m_nSymbolLink);
    }
    const StreamBlock state(stream);
    stream.PutShort(kVersion);
    const std::string expression = m_pane.GetExpr(true);
    stream.PutLong(int32_t(expression.size()));
    if (!expression.empty()) stream.PutChar(expression.c_str(), uint32_t(expression.size() + 1));
    m_pane.Save(stream, false);
    stream.PutLong(m_pane.StoredLastDay());
}

bool CSingleQuoteView::LoadState(StreamData& stream) {
    {
        const StreamBlock link(stream);
        m_link.m_nSymbolLink = stream.GetShort(kLinkWhenActive);
    }
    if (m_linkButton) {
        m_linkButton->SetState(m_link.m_nSymbolLink);
        m_link.m_nSymbolLink = int16_t(m_linkButton->GetState()); // a mode that the button knows
    }
    const StreamBlock state(stream);
    if (stream.GetShort() < kVersion) return true;
    char expression[kLongestExpression + 1] = "";
    if (stream.GetLong() > 0) stream.GetChar(expression, kLongestExpression);
    if (!m_pane.Load(stream, false)) FillDefaultGrid();
    ChangeSymbol(expression, stream.GetLong());
    if (*expression && m_link.m_nSymbolLink != kLinkNever) Frame().ShowExpressionInToolbar(expression);
    return true;
}
