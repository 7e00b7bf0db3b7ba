#include "daskel/dialogs/SideDialog.h"

DlgRow TableRow(UINT id, int width, int height) { return dlg::Table(id, {""}).Size(width, height).Style(LVS_SINGLESEL | LVS_NOSORTHEADER); }

CListCtrl& SetUpTable(CWnd& dialog, UINT id, std::span<const TableColumn> columns) {
    auto& table = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(id));
    table.DeleteColumn(0);
    int index = 0;
    for (const TableColumn& column : columns) table.InsertColumn(index++, column.heading, column.format, column.width);
    return table;
}

void FillTable(CListCtrl& table, const TableRows& rows) {
    while (table.GetItemCount() > std::ssize(rows)) table.DeleteItem(table.GetItemCount() - 1);
    for (int row = 0; row < std::ssize(rows); ++row) {
        if (row == table.GetItemCount()) table.InsertItem(row, "");
        int column = 0;
        for (const std::string& text : rows[size_t(row)]) {
            if (table.GetItemText(row, column) != text) table.SetItemText(row, column, text);
            ++column;
        }
    }
}
