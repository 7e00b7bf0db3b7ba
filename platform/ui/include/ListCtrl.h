// Tables with columns, their headers, and trees.
#pragma once
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Wnd.h"

// clang-format off
enum ListCtrlStyle : DWORD { LVS_REPORT = 1, LVS_SINGLESEL = 4, LVS_SHOWSELALWAYS = 8, LVS_SORTASCENDING = 16, LVS_EDITLABELS = 0x200, LVS_OWNERDRAWFIXED = 0x400, LVS_OWNERDATA = 0x1000, LVS_NOCOLUMNHEADER = 0x4000, LVS_NOSORTHEADER = 0x8000 };
enum ListCtrlExStyle : DWORD { LVS_EX_GRIDLINES = 1, LVS_EX_CHECKBOXES = 4, LVS_EX_HEADERDRAGDROP = 16, LVS_EX_FULLROWSELECT = 32, LVS_EX_INFOTIP = 0x400 };
enum ListCtrlNotice {
    LVN_ITEMCHANGING = -100, LVN_ITEMCHANGED = -101, LVN_DELETEITEM = -103, LVN_BEGINLABELEDIT = -105, LVN_ENDLABELEDIT = -106,
    LVN_COLUMNCLICK = -108, LVN_BEGINDRAG = -109, LVN_ITEMACTIVATE = -114, LVN_GETDISPINFO = -150, LVN_KEYDOWN = -155, LVN_GETINFOTIP = -157
};
// clang-format on
enum ListItemState : UINT { LVIS_FOCUSED = 1, LVIS_SELECTED = 2, LVIS_STATEIMAGEMASK = 0xF000 };
enum ListNext { LVNI_ALL = 0, LVNI_FOCUSED = 1, LVNI_SELECTED = 2 };
enum ColumnFormat { LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2 };
struct NMLISTVIEW : NMHDR {
    int32_t iItem = -1, iSubItem = 0;
    UINT uNewState = 0, uOldState = 0;
    CPoint ptAction;
    LPARAM lParam = 0;
};
struct NMLVDISPINFO : NMHDR { // virtual rows ask for their text; label edits hand it over
    int32_t iItem = -1, iSubItem = 0;
    std::string text;
    int32_t iImage = -1;
};
struct NMLVGETINFOTIP : NMHDR {
    int32_t iItem = -1;
    std::string text;
};
struct NMKEYDOWN : NMHDR { // of lists and trees
    UINT wVKey = 0, flags = 0;
};

enum HeaderNotice { HDN_ITEMCLICK = -302, HDN_DIVIDERDBLCLICK = -305, HDN_BEGINTRACK = -306, HDN_ENDTRACK = -307, HDN_ENDDRAG = -311 };
struct NMHEADER : NMHDR {
    int32_t iItem = -1, iButton = 0;
};
class CHeaderCtrl : public CWnd {
public:
    int GetItemCount() const;
    std::string GetItemText(int column) const;
    void SetSortMark(int column, int direction); // 1 up, -1 down, 0 none
    void SetItemImage(int column, const CBitmap& image);
    int HitTest(CPoint point) const; // the column there, or -1

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

struct RowRange {
    int first = 0, last = 0;
    bool operator==(const RowRange&) const = default;
};

// Virtual rows also tell of a moved focus, by LVN_ITEMCHANGED.
class CListCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void SetExtendedStyle(DWORD style);
    int InsertColumn(int index, const std::string& heading, int format = LVCFMT_LEFT, int width = -1);
    bool DeleteColumn(int index);
    int GetColumnWidth(int column) const;
    bool SetColumnWidth(int column, int width); // -1: as wide as its texts, -2: its heading too
    CHeaderCtrl* GetHeaderCtrl();
    void SetImageList(CImageList* images);

    int InsertItem(int index, const std::string& text, int image = -1);
    bool DeleteItem(int index);
    bool DeleteAllItems();
    int GetItemCount() const;
    void SetItemCount(int count); // virtual rows
    std::string GetItemText(int item, int column = 0) const;
    bool SetItemText(int item, int column, const std::string& text);
    bool SetItemImage(int item, int image);
    LPARAM GetItemData(int item) const;
    bool SetItemData(int item, LPARAM data);
    UINT GetItemState(int item, UINT mask) const;
    bool SetItemState(int item, UINT state, UINT mask);
    bool GetCheck(int item) const;
    void SetCheck(int item, BOOL checked = TRUE);
    int GetNextItem(int after, int flags) const;
    int GetSelectedCount() const;
    std::vector<RowRange> GetSelection() const; // ascending, none touching another
    int GetSelectionMark() const;               // where the rows that Shift chooses begin
    // Without a focus it is -1, and without a mark that is at the focus. Gives no notice and doesn't scroll.
    void SetSelection(const std::vector<RowRange>& ranges, int focused, int mark = -1);
    int FindItem(int after, const std::string& text) const;
    bool EnsureVisible(int item);
    int GetTopIndex() const;
    void SetTopIndex(int item); // as far as the rows below it fill the window
    int GetCountPerPage() const;
    int HitTest(CPoint point, int* column = nullptr) const;
    bool GetItemRect(int item, CRect& rect) const;
    bool GetSubItemRect(int item, int column, CRect& rect) const;
    bool SortItems(std::function<int(LPARAM, LPARAM)> compare); // of the rows' data
    void RedrawItems(int first, int last);
    void SetEmptyText(const std::string& text); // shown while there are no rows
    void SetRowCursor(const CCursor* cursor);   // the pointer above the rows; null: the arrow

    virtual int TakePress(int row) { return row; } // of the mouse. Where rows move by themselves, it may mean the one that stood there

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

struct TreeItem;
using HTREEITEM = TreeItem*;
inline const HTREEITEM TVI_ROOT = nullptr, TVI_LAST = nullptr;
// clang-format off
enum TreeStyle : DWORD { TVS_HASBUTTONS = 1, TVS_HASLINES = 2, TVS_LINESATROOT = 4, TVS_EDITLABELS = 8, TVS_DISABLEDRAGDROP = 16, TVS_SHOWSELALWAYS = 32 };
// clang-format on
enum TreeNotice { TVN_SELCHANGING = -401, TVN_SELCHANGED = -402, TVN_ITEMEXPANDING = -405, TVN_ITEMEXPANDED = -406, TVN_KEYDOWN = -412 };
enum TreeExpand { TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3 };
struct NMTREEVIEW : NMHDR {
    UINT action = 0;
    HTREEITEM itemOld = nullptr, itemNew = nullptr;
    CPoint ptDrag;
};
class CTreeCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void SetImageList(CImageList* images);
    HTREEITEM InsertItem(const std::string& text, HTREEITEM parent = nullptr, bool sorted = false, int image = -1, int selectedImage = -1);
    HTREEITEM InsertBehind(const std::function<bool(HTREEITEM sibling)>& stands, const std::string& text, HTREEITEM parent, int image);
    bool DeleteItem(HTREEITEM item);
    void DeleteAllItems();
    int GetCount() const;
    HTREEITEM GetRootItem() const;
    HTREEITEM GetParentItem(HTREEITEM item) const;
    HTREEITEM GetChildItem(HTREEITEM item) const;
    HTREEITEM GetNextSiblingItem(HTREEITEM item) const;
    bool ItemHasChildren(HTREEITEM item) const;
    HTREEITEM GetSelectedItem() const;
    bool SelectItem(HTREEITEM item);
    std::string GetItemText(HTREEITEM item) const;
    bool SetItemText(HTREEITEM item, const std::string& text);
    WPARAM GetItemData(HTREEITEM item) const;
    bool SetItemData(HTREEITEM item, WPARAM data);
    bool Expand(HTREEITEM item, int how);
    bool IsExpanded(HTREEITEM item) const;
    bool EnsureVisible(HTREEITEM item);
    HTREEITEM HitTest(CPoint point) const;
    bool GetItemRect(HTREEITEM item, CRect& rect, BOOL textOnly) const;
    void ScrollTo(HTREEITEM item, int top); // as near as it gets
    void SetTextColor(COLORREF color);
    void SetBkColor(COLORREF color);
    void SetHint(const std::string& text); // below the items

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};
