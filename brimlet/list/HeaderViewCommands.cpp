// What menus, keys and the mouse do with a headline list.
#include "brimlet/base/Menus.h"
#include "brimlet/base/NewsProgram.h"
#include "brimlet/base/commands.h"
#include "brimlet/dialogs/FilterProp.h"
#include "brimlet/dialogs/PageSheet.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "brimlet/list/ColumnsPage.h"
#include "brimlet/list/HeaderView.h"
#include "brimlet/query/HeadlineCommands.h"
#include "brimlet/story/AlertPopup.h"
#include "brimlet/story/HdlProp.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Activity.h"

using View = CHeaderView;
using ReadFilter = ListOptions::ReadFilter;

struct CHeaderView::CommandRule {
    using Test = std::function<bool(View&)>;
    UINT id;
    std::function<void(View&)> run;
    Test enabled; // none: always
    Test checked;
};

std::span<const View::CommandRule> CHeaderView::Commands() {
    const auto hasSelection = [](View& v) { return v.m_table.GetNextItem(-1, LVNI_SELECTED) >= 0; };
    const auto display = [](UINT id, std::function<void(ListOptions&)> change, std::function<bool(const ListOptions&)> isOn) {
        const auto run = [change](View& v) {
            change(v.m_options);
            v.FilterChanged();
        };
        return CommandRule{id, run, {}, [isOn](View& v) { return isOn(v.m_options); }};
    };
    const auto displayOnly = [&](UINT id, ReadFilter filter) {
        return display(
            id, [filter](ListOptions& o) { o.ToggleReadFilter(filter); }, [filter](auto& o) { return o.readFilter == filter; });
    };
    const auto showAll = [](ListOptions& o) {
        o.flaggedOnly = false;
        o.readFilter = ReadFilter::All;
    };
    const auto sortBy = [](UINT id, HeadlineField field) {
        const auto run = [field](View& v) {
            v.m_options.CycleOrder(field);
            v.OrderChanged();
        };
        return CommandRule{id, run, {}, [field](View& v) { return v.m_options.IsSortedBy(field); }};
    };
    const auto sortColumn = [](UINT id, bool down) {
        const auto run = [down](View& v) {
            v.m_options.SortBy(*v.m_menuField, down);
            v.OrderChanged();
        };
        const auto isOn = [down](View& v) {
            return v.m_menuField && v.m_options.IsSortedBy(*v.m_menuField) && v.m_options.descending == down;
        };
        return CommandRule{id, run, [](View& v) { return v.m_menuField.has_value(); }, isOn};
    };
    static const CommandRule rules[] = {
        display(ID_DISPLAY_ALL, showAll, [](auto& o) { return o.readFilter == ReadFilter::All && !o.flaggedOnly; }),
        displayOnly(ID_DISPLAY_UNREAD, ReadFilter::Unread),
        displayOnly(ID_DISPLAY_READ, ReadFilter::Read),
        display(
            ID_DISPLAY_FLAGGED, [](ListOptions& o) { o.flaggedOnly = !o.flaggedOnly; }, &ListOptions::flaggedOnly),
        sortBy(ID_SORT_BY_HEADLINE, HeadlineField::Headline),
        sortBy(ID_SORT_BY_TIME, HeadlineField::Time),
        sortBy(ID_SORT_BY_SERVICE, HeadlineField::Source),
        sortBy(ID_SORT_BY_SYMBOL, HeadlineField::Symbols),
        sortBy(ID_SORT_BY_FLAG, HeadlineField::Flagged),
        sortColumn(ID_SORT_ASCENDING, false),
        sortColumn(ID_SORT_DESCENDING, true),
        {ID_COLUMNS, &View::ShowColumnsSheet},
        {ID_EDIT_QUERY, [](View& v) { ShowQuerySheet(&v.ListDocument()); }},
        {ID_QUERY_ALERT, [](View& v) { v.SetAlertEnabled(!v.m_alertEnabled); }, {}, &View::m_alertEnabled},
        {ID_SELECT_ALL, [](View& v) { v.m_table.SetItemState(-1, LVIS_SELECTED, LVIS_SELECTED); }},
        {ID_MARK_READ, [](View& v) { v.ApplyToSelection(SetCommand(HeadlineField::Read, true)); }, hasSelection},
        {ID_MARK_UNREAD, &View::MarkUnread, hasSelection},
        {ID_TOGGLE_FLAGGED, &View::ToggleFlags, hasSelection},
        {ID_DELETE_HEADLINES, &View::DeleteSelection, hasSelection},
        {ID_OPEN_HEADLINE, &View::OpenFocused, hasSelection},
        {ID_PROPERTIES, &View::ShowProperties, [](View& v) { return v.m_table.FocusedRow() >= 0; }},
        {ID_FIND, [](View& v) { s_finder.OpenDialog(v); }},
        {ID_FIND_NEXT, [](View& v) { v.FindAgain(true); }},
        {ID_FIND_PREVIOUS, [](View& v) { v.FindAgain(false); }},
    };
    return rules;
}

void CHeaderView::BindCommands() {
    for (const CommandRule& rule : Commands()) {
        BindCommand(rule.id, rule.id, CN_COMMAND, [this, &rule](UINT) {
            if (!rule.enabled || rule.enabled(*this)) rule.run(*this);
            return TRUE;
        });
        BindUpdate(rule.id, rule.id, [this, &rule](CCmdUI& ui) {
            ui.Enable(!rule.enabled || rule.enabled(*this));
            if (rule.checked) ui.SetCheck(rule.checked(*this));
        });
    }
}

bool CHeaderView::AcceptsRoutedCommand(UINT id) const { return std::ranges::count(Commands(), id, &CommandRule::id); }

// ---- Keys and mouse

BOOL CHeaderView::PreTranslateMessage(MSG& message) {
    if (m_filterPane.IsChild(FromWindowHandle(message.hwnd))) return FALSE;            // Enter and Delete belong to its fields
    if (message.message == WM_KEYDOWN && IsKeyPressed(VK_CONTROL)) ShowFocusedStory(); // Ctrl+P right behind a click means this headline's
    const bool isHeld = HIWORD(uintptr_t(message.lParam)) & KF_REPEAT;                 // or bounces
    if (message.message == WM_KEYDOWN && message.wParam == VK_DELETE && isHeld) return TRUE; // there is no way back for the next headlines
    return TranslateAccelerator(*this, LoadAccelerators(IDR_LIST_KEYS), message);
}

void CHeaderView::OnContextMenu(CWnd* window, CPoint screen) {
    CHeaderCtrl* header = m_table.GetHeaderCtrl();
    if (window != header && window != &m_table) return;
    if (screen == CPoint{-1, -1}) screen = GetWindowRect().TopLeft();
    CMenu menus;
    menus.LoadMenu(IDR_LIST_CONTEXT);
    CMenu& menu = *menus.GetSubMenu(window == header ? kColumnMenu : kHeaderMenu);
    menu.SetDefaultItem(ID_OPEN_HEADLINE);
    if (window == header) {
        CPoint point = screen;
        header->ScreenToClient(point);
        m_menuField = m_table.FieldOfColumn(header->HitTest(point));
    }
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, GetTopLevelFrame());
}

void CHeaderView::OnClick(NMHDR& notice, LRESULT&) {
    const auto& click = static_cast<NMLISTVIEW&>(notice);
    const int32_t headline = m_table.Rows().IdAt(click.iItem);
    if (headline == kNoHeadline) return;
    if (m_table.FieldOfColumn(click.iSubItem) == HeadlineField::Flagged) {
        const bool flagged = m_table.Rows().Number(click.iItem, HeadlineField::Flagged);
        std::ignore = Document().Link().Execute(ForHeadlines(SetCommand(HeadlineField::Flagged, !flagged), {&headline, 1}));
    } else if (m_table.IsHotTracking() && !IsKeyPressed(VK_CONTROL) && !IsKeyPressed(VK_SHIFT)) { // with them he chooses several
        OpenFocused();
    }
}

// Its first click may have taken the headline's flag, and so the headline out of the list. The next one has only the focus then.
void CHeaderView::OnDoubleClick(NMHDR&, LRESULT&) {
    if (m_table.GetItemState(m_table.FocusedRow(), LVIS_SELECTED)) OpenFocused();
}

void CHeaderView::OnColumnClick(NMHDR& notice, LRESULT&) {
    if (const auto field = m_table.FieldOfColumn(static_cast<NMLISTVIEW&>(notice).iSubItem)) m_options.CycleOrder(*field);
    OrderChanged();
}

// ---- What is shown

void CHeaderView::SetOptions(const ListOptions& options) {
    m_options = options;
    Refresh();
    m_table.ShowOrder(m_options);
}

void CHeaderView::FilterChanged() {
    m_options.SaveFilter();
    SelectRow(-1);
    Refresh();
    m_table.SetTopIndex(0);
}

void CHeaderView::OrderChanged() {
    m_options.SaveOrder();
    m_table.SetTopIndex(0);
    Refresh();
    m_table.EnsureVisible(m_table.FocusedRow());
    m_table.ShowOrder(m_options);
}

// Only a template keeps it, also for the list that comes again by itself.
void CHeaderView::SetAlertEnabled(bool enabled) {
    if (std::exchange(m_alertEnabled, enabled) != enabled) Document().SetModifiedFlag();
}

void CHeaderView::ShowColumnsSheet() {
    CColumnsPage page(m_table.AllColumns(), m_table.Columns(), [this, self = m_hWnd](const ColumnTable& columns) {
        if (!IsWindow(self)) return; // another program has closed its object meanwhile
        m_table.SetColumns(columns);
        m_table.ShowOrder(m_options);
    });
    ShowPageInSheet("Format Columns", page, this);
}

// ---- Headlines

// The rows follow at once: the next key may come before the library's report, and must not mean a deleted headline or an old mark.
void CHeaderView::ApplyToSelection(const std::string& command) {
    TakeDueRows();
    const std::vector<int32_t> headlines = m_table.Rows().IdsOf(m_table.GetSelection());
    if (headlines.empty() || !Document().Link().Execute(ForHeadlines(command, headlines))) return;
    if (!m_options.ShownMarks().empty()) m_justMarked = headlines;
    Refresh();
}

// A story that stands open would soon count as read again.
void CHeaderView::MarkUnread() {
    ShowFocusedStory();
    std::vector<int32_t> headlines = m_table.Rows().IdsOf(m_table.GetSelection());
    for (CGlimberDoc* document : GlimberApp()->Documents().AllDocuments()) document->UpdateAllViews(nullptr, kMarkedUnread, &headlines);
    ApplyToSelection(SetCommand(HeadlineField::Read, false));
}

void CHeaderView::ToggleFlags() {
    const bool flagged = m_table.Rows().Number(m_table.GetNextItem(-1, LVNI_SELECTED), HeadlineField::Flagged);
    ApplyToSelection(SetCommand(HeadlineField::Flagged, !flagged));
}

int CHeaderView::FlaggedInSelection() const {
    int count = 0;
    for (int row = -1; (row = m_table.GetNextItem(row, LVNI_SELECTED)) >= 0;)
        if (m_table.Rows().Number(row, HeadlineField::Flagged)) ++count;
    return count;
}

// The row at the place of the first deleted one takes over, else the one above it. Nothing brings them back, and a whole page of them may
// have been chosen by mistake, or one that a new headline has just pushed under the hand. Flagged ones were to be found again.
void CHeaderView::DeleteSelection() {
    constexpr int kMany = 20;
    constexpr uint64_t kSecondClick = 400; // ms, of a double click on the button
    if (IsHandOnMouse() && TickCount64() < m_deletedAt + kSecondClick) return;
    const int count = m_table.GetSelectedCount(), flagged = FlaggedInSelection();
    const std::vector<int32_t> chosen = m_table.Rows().IdsOf(m_table.GetSelection());
    const HWND self = m_hWnd;
    const std::string question =
        count > 1 ? Format("Delete %d headlines%s from all lists?", count, flagged ? Format(", %d flagged,", flagged) : "")
                  : Format("Delete this %sheadline from all lists?\n%s", flagged ? "flagged " : "",
                           m_table.Rows().Text(m_table.GetNextItem(-1, LVNI_SELECTED), HeadlineField::Headline));
    constexpr uint64_t kUnseenMs = 1500; // by keys from another program, where he may have meant a row
    const bool hasJustCome = !IsHandOnMouse() && ReturnTime() && TickCount64() < ReturnTime() + kUnseenMs;
    const bool asks = count > kMany || m_table.IsChoiceInDoubt() || flagged || HasJustClosedAlerts() || hasJustCome;
    if (asks && MessageBox(question, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return;
    if (!FromWindowHandle(self)) return; // its list was closed meanwhile
    TakeDueRows();
    const std::vector<RowRange> rows = m_table.Rows().RangesOf(chosen);
    const bool isNextWanted = !rows.empty() && m_table.GetItemState(rows.front().first, LVIS_SELECTED); // else he has gone to another one
    if (!Document().Link().Execute(ForHeadlines(kDeleteCommand, chosen))) return;
    Refresh();
    GlimberApp()->ForgetAlerts(chosen);
    if (isNextWanted) SelectRow(std::min(rows.front().first, m_table.GetItemCount() - 1));
    m_deletedAt = TickCount64();
}

void CHeaderView::OpenFocused() {
    const int32_t headline = m_table.Rows().IdAt(m_table.FocusedRow());
    if (headline != kNoHeadline) Document().OpenHeadline(Document().HeadlineItemName(headline));
}

void CHeaderView::ShowProperties() {
    if (const HeadlineRecord* record = m_table.Rows().Read(m_table.FocusedRow())) CHdlProp(Document(), *record, this).DoModal();
}

// ---- Finding

void CHeaderView::FindAgain(bool down) {
    if (s_finder.HasText())
        FindNext(down);
    else
        s_finder.OpenDialog(*this);
}

void CHeaderView::FindNext(bool down) {
    const std::vector<RowRange> selection = m_table.GetSelection();
    int row = down ? 0 : m_table.Rows().Count() - 1;
    if (!selection.empty()) row = down ? selection.front().first + 1 : selection.back().last - 1;
    for (; row >= 0 && row < m_table.Rows().Count(); row += down ? 1 : -1)
        if (s_finder.IsIn(m_table.Rows().Text(row, HeadlineField::Headline))) return SelectRow(row);
    TellNotFound();
}
