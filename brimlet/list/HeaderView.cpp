#include "brimlet/list/HeaderView.h"

#include "brimlet/base/NewsProgram.h"
#include "brimlet/base/commands.h"
#include "platform/ui/include/Activity.h"

constexpr UINT kPreviewTimer = 289, kPreviewDelayMs = 100, kRefreshTimer = 290;

CHeaderView::CHeaderView() {
    BindCommands();
    OnMessage(WM_OPEN_QUERY, &CHeaderView::OnOpenQuery);
    OnNotify(CHeadlineTable::kId, LVN_ITEMCHANGED, &CHeaderView::OnRowChanged);
    OnNotify(CHeadlineTable::kId, LVN_COLUMNCLICK, &CHeaderView::OnColumnClick);
    OnNotify(CHeadlineTable::kId, NM_CLICK, &CHeaderView::OnClick);
    OnNotify(CHeadlineTable::kId, NM_DBLCLK, &CHeaderView::OnDoubleClick);
}

// ---- The window

int CHeaderView::OnCreate(CREATESTRUCT& create) {
    if (CViewEx::OnCreate(create) == -1 || !m_toolbarPane.Create(*this) || !m_filterPane.Create(*this)
        || !m_table.Create(*this, Document()))
        return -1;
    m_alertEnabled = Setting(SettingId::AlertEnabled);
    m_table.ShowOrder(m_options);
    OnSettingChanged(SettingId::SinglePreview);
    return 0;
}

void CHeaderView::OnInitialUpdate() {
    TakeQueryText();
    LayOut();
    Refresh();
}

void CHeaderView::OnDestroy() {
    GlimberApp()->ForgetAlertView(*this);
    CViewEx::OnDestroy();
}

void CHeaderView::OnSize(UINT kind, int cx, int cy) {
    CViewEx::OnSize(kind, cx, cy);
    if (m_table.m_hWnd) LayOut();
}

void CHeaderView::LayOut() {
    CRect rest = GetClientRect();
    const auto place = [&](CStripPane& pane, SettingId shown) {
        pane.ShowWindow(Setting(shown) ? SW_SHOWNA : SW_HIDE);
        if (!Setting(shown)) return;
        pane.MoveWindow(0, rest.top, rest.Width(), pane.GetClientRect().Height()); // its height follows from its width
        pane.MoveWindow(0, rest.top, rest.Width(), pane.Height());
        rest.top = std::min(rest.top + pane.Height(), rest.bottom);
    };
    place(m_toolbarPane, SettingId::FilterToolbar);
    place(m_filterPane, SettingId::FilterPane);
    m_table.MoveWindow(rest);
    m_table.WidenHeadlines();
}

void CHeaderView::OnSetFocus(CWnd*) { m_table.SetFocus(); }

// ---- What the document tells

void CHeaderView::OnUpdate(CView*, LPARAM hint, void* object) {
    switch (hint) {
    case kQueryPropertyChanged: OnPropertyChanged(static_cast<PropertyChange*>(object)->property); break;
    case kSettingChanged: OnSettingChanged(*static_cast<SettingId*>(object)); break;
    case kHeadlinesAdded: {
        const auto& added = *static_cast<AddedHeadlines*>(object);
        if (m_alertEnabled && (added.flags & kLiveHeadlines) == kLiveHeadlines) ListDocument().RaiseAlert(*this, *added.cursor);
        break;
    }
    }
}

void CHeaderView::OnPropertyChanged(QueryProperty property) {
    if (property == QueryProperty::Text) TakeQueryText();
    if (property == QueryProperty::Text || property == QueryProperty::Count)
        RefreshSoon();
    else
        ShowState();
}

void CHeaderView::OnSettingChanged(SettingId id) {
    switch (id) {
    case SettingId::TimeInGmt:
    case SettingId::TimeFormat:
        m_table.TakeTimeFormat();
        m_table.Invalidate();
        break;
    case SettingId::FilterToolbar:
    case SettingId::FilterPane: LayOut(); break;
    case SettingId::Font: m_table.TakeFont(); break;
    case SettingId::SinglePreview:
    case SettingId::SingleClickActivate:
        m_table.SetHotTracking(Setting(SettingId::SinglePreview) && Setting(SettingId::SingleClickActivate));
        break;
    default: break;
    }
}

// The place in the old list means nothing in that of another query.
void CHeaderView::TakeQueryText() {
    const std::string text = Document().Link().Text();
    if (std::exchange(m_queryText, text) == text) return;
    m_filterPane.Bar().SetFilter(FilterValuesOf(Document().Fields()));
    SelectRow(-1);
    m_table.SetTopIndex(0);
}

LRESULT CHeaderView::OnOpenQuery(WPARAM itemName, LPARAM) {
    return Document().LoadQueryText(*reinterpret_cast<const std::string*>(itemName));
}

// ---- Rows

// However many reports come in one turn of the loop, they cost one cursor. A headline that leaves by itself hands the selection to no
// other: the next Delete would mean that one.
void CHeaderView::RefreshSoon() {
    if (!std::exchange(m_refreshDue, true)) SetTimer(kRefreshTimer, 0, [this] { OnRefreshTimer(); });
}

void CHeaderView::OnRefreshTimer() {
    constexpr UINT kLookAgainMs = 50;
    if (IsKeyPressed(VK_LBUTTON) || IsMenuOpen()) // rows that he chooses by a pull, or for which a menu is open, may be about to leave
        SetTimer(kRefreshTimer, kLookAgainMs, [this] { OnRefreshTimer(); });
    else
        Refresh(CHeadlineTable::Successor::Unselected);
}

// New headlines wait while a menu is open. Behind its command they would push another one to the place of a headline that leaves.
void CHeaderView::TakeDueRows() {
    if (m_refreshDue) Refresh(CHeadlineTable::Successor::Unselected);
}

void CHeaderView::Refresh(CHeadlineTable::Successor successor) {
    if (std::exchange(m_refreshDue, false)) KillTimer(kRefreshTimer);
    const QueryLink& link = Document().Link();
    std::vector<int32_t> beingRead = m_readBefore;
    if (m_previewed != kNoHeadline) beingRead.push_back(m_previewed);
    m_table.SetRows(HeadlineRows(link.OpenCursor(m_options.Selection(link.Number(), beingRead, m_justMarked))), successor);
    Document().UpdateTitle();
    ShowState();
    FollowFocus();
}

static const char* StateText(const QueryLink& link) {
    switch (link.State()) {
    case QueryState::Disconnected: return "Disconnected.";
    case QueryState::Connecting: return "Connecting to the server...";
    case QueryState::WaitRetry: return "Blocked.";
    case QueryState::Connected: break;
    }
    return link.IsDownloading() ? "Downloading Headlines... Please Wait."
                                : "No history headlines matching your request found. Incoming headlines are processed according to your "
                                  "filter's parameters...";
}

void CHeaderView::ShowState() {
    const QueryLink& link = Document().Link();
    const int count = link.Count();
    m_table.SetEmptyText(count ? m_options.WhyEmpty(count) : StateText(link));
}

int CHeaderView::SelectHeadline(int32_t headline, bool ensureVisible) {
    if (m_refreshDue) Refresh();
    const int row = m_table.Rows().RowOf(headline);
    m_table.SelectOnly(row);
    if (ensureVisible) m_table.EnsureVisible(row);
    FollowFocus();
    return row;
}

void CHeaderView::SelectRow(int row) {
    m_table.SelectOnly(row);
    m_table.EnsureVisible(row);
    FollowFocus();
}

// The story waits a moment, so that rows which the arrow keys only pass load nothing.
void CHeaderView::FollowFocus() {
    const int row = m_table.FocusedRow();
    const int32_t headline = m_table.GetItemState(row, LVIS_SELECTED) ? m_table.Rows().IdAt(row) : kNoHeadline;
    const int32_t before = std::exchange(m_previewed, headline);
    const HeadlineRows& rows = m_table.Rows();
    if (before != headline && m_options.readFilter == ListOptions::ReadFilter::Unread
        && rows.Number(rows.RowOf(before), HeadlineField::Read))
        m_readBefore.push_back(before);
    std::erase(m_readBefore, headline);
    const auto isUnselected = [&](int32_t kept) { return !m_table.GetItemState(rows.RowOf(kept), LVIS_SELECTED); };
    if (std::erase_if(m_readBefore, isUnselected) + std::erase_if(m_justMarked, isUnselected)) RefreshSoon();
    if (before == headline) return;
    m_storyDue = true;
    SetTimer(kPreviewTimer, kPreviewDelayMs, [this] { ShowFocusedStory(); });
}

void CHeaderView::ShowFocusedStory() {
    if (!std::exchange(m_storyDue, false)) return;
    KillTimer(kPreviewTimer);
    Document().SetCurrentHeadline(m_previewed, this);
}
