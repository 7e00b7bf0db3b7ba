// The commands and menus of a table.
#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/export/DataExport.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/table/BASView.h"
#include "ravolt/table/TableCommands.h"

void EBASView::BindCommands() {
    const auto bind = [this](UINT id, std::function<void()> action) {
        BindCommand(id, id, CN_COMMAND, [action = std::move(action)](UINT) {
            action();
            return TRUE;
        });
    };
    OnCommand(ID_FILTER, &EBASView::OnFilter);
    OnCommand(ID_COLORS, &EBASView::OnColors);
    OnCommand(ID_TABLE_GO_TO_DATE, &EBASView::OnGoToDate);
    OnCommandRange(ID_TABLE_CLEAR_COLUMN, ID_TABLE_COLUMN_LAST, &EBASView::OnHeaderCommand);
    OnCommandRange(ID_EXT_CURSOR_RECEIVE, ID_EXT_CURSOR_SEND, &EBASView::OnCursorSwitch);
    OnCommand<CView>(ID_FILE_PRINT, &CView::OnFilePrint);
    bind(ID_EXPORT_DATA, [this] {
        ExportRecordSet(ShownExpression(), IsTape(), {m_records.Set(), m_options.Parameters(), IsTape() ? m_options.Description() : ""});
    });
    bind(ID_EXPORT_IMAGE, [this] { ExportViewImage(*GetParentFrame(), GridFont(), Colors().text, Colors().back); });
    bind(ID_TABLE_IMPORT, [this] { ImportTRecordSet(ShownExpression(), IsTape()); });
    bind(ID_TABLE_SHOW_REQUEST, [this] { AfxMessageBox("Symbol=" + GetExprNoParams() + m_options.Parameters()); });
    bind(ID_TABLE_PURGE_SYMBOL, [] { AfxMessageBox("Would purge the symbol here", MB_OK, "EBASView::OnViewPurgesymbol"); });
    OnCommand(ID_LAYOUT_LOAD_DEFAULT, &EBASView::OnLoadDefaultLook); // in place of the grid's, which takes all of a layout
    for (int32_t leg = 0; const UINT id : {ID_TABLE_PAIR_OFF, ID_TABLE_PAIR_FIRST, ID_TABLE_PAIR_SECOND}) {
        bind(id, [this, leg] {
            m_tracking.pairLeg = leg;
            Frame().MarkWorkspaceDirty();
        });
        ++leg;
    }

    for (const UINT id : {ID_TABLE_NEWEST, ID_TABLE_OLDEST}) OnCommand(id, &EBASView::OnScrollToEnd);
    BindUpdate(ID_TABLE_OLDEST, ID_TABLE_OLDEST, [this](CCmdUI& ui) { ui.Enable(IsBidAskSales2()); });
    BindUpdate(ID_FILTER, ID_FILTER, [this](CCmdUI& ui) { ui.Enable(IsTape() && m_records.Set()); }); // it chooses among ticks
    for (const UINT id : {UINT(ID_EXPORT_DATA), UINT(ID_TABLE_GO_TO_DATE), UINT(ID_TABLE_NEWEST)})
        BindUpdate(id, id, [this](CCmdUI& ui) { ui.Enable(m_records.Set() != nullptr); });
    BindUpdate(ID_EXT_CURSOR_SEND, ID_EXT_CURSOR_SEND, [this](CCmdUI& ui) { ui.SetCheck(m_tracking.sendsCursor); });
    BindUpdate(ID_EXT_CURSOR_RECEIVE, ID_EXT_CURSOR_RECEIVE, [this](CCmdUI& ui) { ui.SetCheck(m_tracking.receivesCursor); });
}

// ---- What is asked for

void EBASView::SetOptions(const TableRequestOptions& options) {
    if (std::exchange(m_options, options).Parameters() != options.Parameters()) Refresh();
}

void EBASView::OnFilter() {
    DlgBASFilter dialog(this);
    dialog.m_options = m_options.filter;
    if (dialog.DoModal() != IDOK || dialog.m_options == m_options.filter) return;
    SetOptions({dialog.m_options, m_options.goTo, m_options.range});
    Frame().MarkWorkspaceDirty();
}

void EBASView::OnGoToDate() {
    TableRequestOptions options = m_options;
    if (IsBidAskSales2()) {
        options.range.on = 1; // who asks for the dialog means a date
        if (DlgDateTime2(options.range, this).DoModal() != IDOK) return;
        SetOptions(options);
        return Frame().MarkWorkspaceDirty();
    }

    options.goTo.on = 1;
    if (options.goTo.time == ETime()) options.goTo.time = pArkwellClient->GetServerETime().GetValue() / ETime::kMinute * ETime::kMinute;
    if (DlgDateTime(options.goTo, this).DoModal() != IDOK) return;
    const bool givenUp = m_options.goTo.on && !options.goTo.on;
    m_options = options;
    Frame().MarkWorkspaceDirty();
    if (m_endsInPast || givenUp)
        Refresh(); // the set has nothing behind its old end
    else if (!GoToTime(options.goTo.time))
        MessageBeep(UINT(-1));
}

bool EBASView::GoToTime(ETime time) {
    if (!m_records.Set()) return false;
    // Days and longer bars are found by their date, whatever the time of day and the user's zone.
    if (m_records.Set()->GetIntervalDWord() >= ETime::kDaily) time = ToDisplayTime(time).GetDate() + ETime::kDay / 2;
    const auto record = m_records.RecordFrom(time);
    if (!record) return false;
    m_records.ScrollTo(*record);
    ShowRecords();
    return true;
}

void EBASView::OnScrollToEnd(UINT id) {
    if (id == ID_TABLE_NEWEST && (m_endsInPast || m_options.range.on)) return ReturnToLiveEnd();
    if (id == ID_TABLE_NEWEST)
        m_records.ScrollToNewest();
    else
        m_records.ScrollToOldest();
    ShowRecords();
}

// ---- The look

void EBASView::OnColors() {
    TableColors colors = m_tableColors;
    if ((IsTape() ? CDlgTSColor(colors, this).DoModal() : CDlgBarColor(colors, this).DoModal()) != IDOK) return;
    if (!IsTape() && m_tableColors.empty == m_tableColors.back) colors.empty = colors.back; // that dialog does not offer it
    PutEndsInOrder(colors.sizes);
    m_tableColors = colors;
    SetColors(colors);
    Frame().MarkWorkspaceDirty();
}

void EBASView::OnCursorSwitch(UINT id) {
    int32_t& on = id == ID_EXT_CURSOR_SEND ? m_tracking.sendsCursor : m_tracking.receivesCursor;
    on = !on;
    if (!m_tracking.sendsCursor && !m_tracking.receivesCursor) ClearHighlight();
    RefreshLines();
    Frame().MarkWorkspaceDirty();
}

// ---- Menus

void EBASView::OnLineMenu(int, int, CPoint screen) {
    if (CMenu menu; menu.LoadMenu(IsTape() ? kTimeAndSalesMenu : kBarDataMenu))
        menu.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
}

void EBASView::OnHeaderMenu(int column, CPoint screen) {
    m_menuColumn = column;
    CMenu menu;
    menu.CreatePopupMenu();
    menu.AppendMenu(MF_STRING, ID_TABLE_INSERT_COLUMN, "Insert");
    menu.AppendMenu(MF_STRING, ID_TABLE_DELETE_COLUMN, "Delete");
    menu.AppendMenu(MF_STRING, ID_TABLE_CLEAR_COLUMN, "Clear");
    menu.AppendMenu(MF_SEPARATOR);
    for (int field = 0; const TableColumnKind& kind : ColumnKinds(m_mode)) {
        menu.AppendMenu(field == m_strip.FieldAt(column) ? MF_CHECKED : MF_STRING, ID_TABLE_COLUMN_FIRST + UINT(field), kind.title);
        ++field;
    }
    menu.TrackPopupMenu(TPM_CENTERALIGN | TPM_RIGHTBUTTON, screen.x, screen.y, this);
}

void EBASView::OnHeaderCommand(UINT id) {
    switch (id) {
    case ID_TABLE_INSERT_COLUMN: return ColumnsEdited(m_strip.Insert(m_menuColumn));
    case ID_TABLE_DELETE_COLUMN: return ColumnsEdited(m_strip.Delete(m_menuColumn));
    case ID_TABLE_CLEAR_COLUMN: return ColumnsEdited(m_strip.Clear(m_menuColumn));
    default:
        if (const size_t field = id - ID_TABLE_COLUMN_FIRST; field < ColumnKinds(m_mode).size())
            ColumnsEdited(m_strip.SetField(m_menuColumn, int16_t(field)));
    }
}
