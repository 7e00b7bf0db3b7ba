// A dialog that stands beside the frame, which owns the object. Closing it only ends its window.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListCtrl.h"

class SideDialog : public CDialog {
public:
    using CDialog::CDialog;

protected:
    void OnOK() override { DestroyWindow(); }
    void OnCancel() override { DestroyWindow(); }
};

using TableRows = std::vector<std::vector<std::string>>;
struct TableColumn {
    const char* heading;
    int width;
    ColumnFormat format = LVCFMT_LEFT;
};

CListCtrl& SetUpTable(CWnd& dialog, UINT id, std::span<const TableColumn> columns);
void FillTable(CListCtrl& table, const TableRows& rows); // touches only what differs, so that selection and scrolling stay
DlgRow TableRow(UINT id, int width, int height);
