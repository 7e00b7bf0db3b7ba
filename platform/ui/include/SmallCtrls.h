// Sliders, progress, dates, tabs, scroll bars, tool tips and formatted text.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <ctime>

enum SliderStyle : DWORD { TBS_AUTOTICKS = 1, TBS_VERT = 2, TBS_TOP = 4, TBS_BOTH = 8, TBS_NOTICKS = 16 };
// Tells its parent by WM_HSCROLL or WM_VSCROLL.
class CSliderCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void SetRange(int low, int high, BOOL redraw = TRUE);
    int GetPos() const;
    void SetPos(int position);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

class CProgressCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void SetRange(int low, int high);
    int SetPos(int position);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

enum DateTimeStyle : DWORD { DTS_SHORTDATEFORMAT = 0, DTS_UPDOWN = 1, DTS_SHOWNONE = 2, DTS_TIMEFORMAT = 9 };
constexpr int DTN_DATETIMECHANGE = -759;
class CDateTimeCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    bool GetTime(std::tm& out) const;   // false while "none" is chosen
    void SetTime(const std::tm* time);  // null: none
    std::string GetRefusedText() const; // what was typed, when it is no date; the time is the one before it then

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

enum TabNotice { TCN_SELCHANGE = -551, TCN_SELCHANGING = -552 }; // a result of 1 keeps the old tab
// Tabs that don't fit side by side stand in several rows.
class CTabCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    int InsertItem(int index, const std::string& text, LPARAM data = 0);
    int GetItemCount() const;
    int GetCurSel() const;
    int SetCurSel(int index);
    std::string GetItemText(int index) const;
    bool GetItemRect(int index, CRect& rect) const;
    int GetRowsHeight(int width) const; // of the tabs alone, in a control as wide as that

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

enum ScrollBarStyle : DWORD { SBS_HORZ = 0, SBS_VERT = 1 };
class CScrollBar : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    int SetScrollInfo(const SCROLLINFO& info, BOOL redraw = TRUE) { return CWnd::SetScrollInfo(SB_CTL, info, redraw); }
    BOOL GetScrollInfo(SCROLLINFO& info) const { return CWnd::GetScrollInfo(SB_CTL, info); }

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

// Reads formatted text in pieces: bold, italic, sizes, paragraphs, indents; unknown words are skipped.
class CRichEditCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    using ReadFn = std::function<int(char* buffer, int size)>; // answers how many bytes it gave, 0 at the end
    long StreamIn(const ReadFn& read);
    void SetReadOnly(BOOL readOnly = TRUE);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};
