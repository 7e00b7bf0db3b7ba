// A table with a header. Rows are kept here, or asked for one by one when the window around has them.
#pragma once
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/ListCtrl.h"

#include <QAbstractTableModel>
#include <QTreeView>

class ListCtrlPeer;

class RowModel : public QAbstractTableModel {
public:
    struct Row {
        std::vector<std::string> texts;
        int image = -1;
        LPARAM data = 0;
        bool checked = false;
    };
    struct Column {
        std::string heading;
        int format = LVCFMT_LEFT, sortMark = 0;
        CBitmap image;
    };
    explicit RowModel(ListCtrlPeer& peer) : m_peer(peer) {}

    bool IsVirtual() const;
    int Count() const { return IsVirtual() ? m_virtualCount : int(m_rows.size()); }
    bool Has(int row) const { return row >= 0 && row < Count(); }
    Row* At(int row) { return !IsVirtual() && Has(row) ? &m_rows[size_t(row)] : nullptr; }
    std::string Text(int row, int column) const;
    int Image(int row) const;

    int Insert(int at, Row row);
    void Remove(int row);
    void Clear();
    void SetVirtualCount(int count);
    void RowChanged(int row) { Q_EMIT dataChanged(index(row, 0), index(row, std::max(columnCount() - 1, 0))); }
    void Sort(const std::function<int(LPARAM, LPARAM)>& compare);
    void InsertColumn(int at, Column column);
    void RemoveColumn(int at);
    std::vector<Column> columns;
    void ColumnChanged(int column) { Q_EMIT headerDataChanged(Qt::Horizontal, column, column); }

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Count(); }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(columns.size()); }
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation direction, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    ListCtrlPeer& m_peer;
    std::vector<Row> m_rows;
    int m_virtualCount = 0;
};

class ListCtrlPeer : public ControlPeer {
public:
    explicit ListCtrlPeer(CWnd& wnd);
    ~ListCtrlPeer() override;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    void Created() override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    UINT ColorKind() const override { return CTLCOLOR_LISTBOX; }
    void SetFont(CFont* font) override;

    QTreeView* View() const { return static_cast<QTreeView*>(Widget()); }
    bool Tell(int code, int item, int column = 0, UINT state = 0, UINT old = 0, LRESULT* result = nullptr);
    void Checked(int row, bool on);
    bool ShowTip(const QPoint& at, const QPoint& global);
    void FitAutomatic(); // columns without a stated width
    int RowHeight();
    std::string SelectedLines() const; // with tabs between their texts
    void AnchorAt(int row);            // a selection with Shift begins there from now on
    int Anchor() const;

    RowModel rows;
    std::string emptyText;
    DWORD exStyles = 0;
    CImageList* images = nullptr;
    std::unique_ptr<CHeaderCtrl> header;
    std::vector<bool> automatic; // columns

private:
    int m_rowHeight = 0;
    void SelectionChanged(const QItemSelection& selected, const QItemSelection& gone);
};
