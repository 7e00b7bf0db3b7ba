// Lists to choose from: always open, or dropped down from a field. -1 stands for "none" and for an index that does not exist.
#pragma once
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Wnd.h"

class CEdit;

// What both kinds have: entries, each with a text and a number of the program's own.
class CItemsWnd : public CWnd {
public:
    int GetCount() const;
    int GetCurSel() const;
    int SetCurSel(int index); // gives no notice
    int FindString(int after, const std::string& start) const;
    int FindStringExact(int after, const std::string& text) const;
    int SelectString(int after, const std::string& start);
    WPARAM GetItemData(int index) const;
    int SetItemData(int index, WPARAM data);

protected:
    std::string ItemText(int index) const;
};

// clang-format off
enum ListBoxStyle : DWORD {
    LBS_NOTIFY = 1, LBS_SORT = 2, LBS_MULTIPLESEL = 8, LBS_OWNERDRAWFIXED = 16, LBS_OWNERDRAWVARIABLE = 32, LBS_HASSTRINGS = 64,
    LBS_NOINTEGRALHEIGHT = 256, LBS_WANTKEYBOARDINPUT = 1024, LBS_EXTENDEDSEL = 2048, LBS_NOSEL = 0x4000
};
// clang-format on
enum ListBoxNotice { LBN_SELCHANGE = 1, LBN_DBLCLK = 2, LBN_SELCANCEL = 3, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5 };
class CListBox : public CItemsWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    int AddString(const std::string& text);
    int InsertString(int index, const std::string& text); // -1: at the end
    int DeleteString(int index);                          // answers how many are left
    bool ReplaceString(int index, const std::string& text);
    void ResetContent();
    std::string GetText(int index) const { return ItemText(index); }
    int GetItemRect(int index, CRect& rect) const;
    int ItemFromPoint(CPoint point, bool& outside) const; // the nearest one

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

// clang-format off
enum ComboBoxStyle : DWORD {
    CBS_SIMPLE = 1, CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3, CBS_OWNERDRAWFIXED = 16, CBS_OWNERDRAWVARIABLE = 32, CBS_AUTOHSCROLL = 64,
    CBS_SORT = 256, CBS_HASSTRINGS = 512, CBS_UPPERCASE = 0x2000
};
enum ComboBoxNotice {
    CBN_ERRSPACE = -1, CBN_SELCHANGE = 1, CBN_DBLCLK = 2, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_EDITCHANGE = 5, CBN_EDITUPDATE = 6,
    CBN_DROPDOWN = 7, CBN_CLOSEUP = 8, CBN_SELENDOK = 9, CBN_SELENDCANCEL = 10
};
// clang-format on
class CComboBox : public CItemsWnd {
public:
    static constexpr int kTypedInARowMs = 1000; // letters find an entry together, and one behind a longer pause another entry
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    int AddString(const std::string& text);
    int AddItem(const std::string& text, WPARAM data) {
        int i = AddString(text);
        SetItemData(i, data);
        return i;
    }
    int InsertString(int index, const std::string& text);
    int DeleteString(int index);
    void ResetContent();
    std::string GetLBText(int index) const { return ItemText(index); }
    void SetEditSel(int start, int end);
    void GetEditSel(int& start, int& end) const;
    void LimitText(int max);
    void ShowDropDown(BOOL show = TRUE);
    bool GetDroppedState() const;
    void SetDroppedWidth(int width);
    CEdit* GetEditCtrl(); // the field of a drop-down or simple one
    CWnd* GetListWnd();   // the open list: a window of its own that can be asked, filtered and kept open
    void KeepOpen(bool keep);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

// With a picture before each text.
class CComboBoxEx : public CComboBox {
public:
    void SetImageList(CImageList* images);
    int InsertItem(int index, const std::string& text, int image, WPARAM data = 0, int indent = 0);
    void SetHeading(int index); // it only names the entries that are indented below it, and can't be chosen
};

// A colour: swatches of the standard colours, "More...", and an automatic entry when asked for.
class CColorListBox : public CComboBox {
public:
    CColorListBox();
    void AddStandardColors(BOOL withAutomatic);
    void SelectColor(COLORREF color); // an unlisted one is put before "More..."
    COLORREF GetColor() const { return m_color; }
    void SetAutoText(const std::string& text) { m_autoText = text; }
    static COLORREF* CustomColors(); // the 16 of the colour dialog, shared by the whole program
    BOOL PreCreateWindow(CREATESTRUCT& create) override;

protected:
    BOOL DrawItem(DRAWITEMSTRUCT& item) override;
    BOOL MeasureItem(MEASUREITEMSTRUCT& item) override;

private:
    BOOL OnSelectionChanged();
    COLORREF m_color = 0;
    std::string m_autoText = "-Auto-";
};

// A pen style; the index is the style.
class CPenStyleComboBox : public CComboBox {
public:
    void FillStyles();
    void SetSelectedStyle(int style);
    int GetSelectedStyle() const;
    BOOL PreCreateWindow(CREATESTRUCT& create) override;

protected:
    BOOL DrawItem(DRAWITEMSTRUCT& item) override;
};
