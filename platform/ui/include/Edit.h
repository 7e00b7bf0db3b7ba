// Fields to type into. Several lines are kept with CR LF. Typing, pasting, spin steps and SetWindowText with a different text give
// EN_UPDATE, then EN_CHANGE.
#pragma once
#include "platform/ui/include/Wnd.h"

// clang-format off
enum EditStyle : DWORD {
    ES_LEFT = 0, ES_CENTER = 1, ES_RIGHT = 2, ES_MULTILINE = 4, ES_UPPERCASE = 8, ES_LOWERCASE = 16, ES_PASSWORD = 32, ES_AUTOVSCROLL = 64,
    ES_AUTOHSCROLL = 128, ES_NOHIDESEL = 256, ES_READONLY = 0x800, ES_WANTRETURN = 0x1000,
    ES_DROPREPLACES = 0x4000 // what is dropped on a line of text replaces it, and is marked
};
enum EditNotice { EN_SETFOCUS = 0x100, EN_KILLFOCUS = 0x200, EN_CHANGE = 0x300, EN_UPDATE = 0x400, EN_MAXTEXT = 0x501, EN_HSCROLL = 0x601, EN_VSCROLL = 0x602 };
// clang-format on
class CEdit : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void SetSel(int start, int end, BOOL noScroll = FALSE); // (0, -1): everything
    void GetSel(int& start, int& end) const;
    void ReplaceSel(const std::string& text, BOOL canUndo = FALSE);
    void SetLimitText(UINT max);
    bool GetModify() const;
    void SetModify(BOOL modified = TRUE);
    void Cut();
    void Copy();
    void Paste();
    void Clear();
    bool Undo();
    bool CanUndo() const;

    int GetLineCount() const;
    int GetFirstVisibleLine() const;
    void LineScroll(int lines, int characters = 0);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    virtual BOOL AcceptChar(UINT) { return TRUE; } // before a typed character goes in

private:
    friend class EditPeer;
};

// Decimal numbers with at most four digits behind the point. A typed "-" goes to the parent as message 1253. What else is no number goes
// in, and the dialog refuses it: without its letter 5O would be 5.
class CFloatEdit : public CEdit {
public:
    void OnChar(UINT character, UINT repeat, UINT flags) override;
};

// clang-format off
enum SpinStyle : DWORD { UDS_WRAP = 1, UDS_SETBUDDYINT = 2, UDS_ALIGNRIGHT = 4, UDS_AUTOBUDDY = 16, UDS_ARROWKEYS = 32, UDS_HORZ = 64, UDS_NOTHOUSANDS = 128 };
// clang-format on
constexpr int UDN_DELTAPOS = -722;
struct NMUPDOWN : NMHDR {
    int32_t iPos = 0, iDelta = 0; // a handler's result of 1 refuses the step
};
// The two arrows beside an edit. A step takes the typed number, clamps it and moves. A range never set is 0 to 100 with the arrows
// reversed.
class CSpinButtonCtrl : public CWnd {
public:
    using CWnd::Create;
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void SetBuddy(CWnd* edit);
    void SetRange(int low, int high);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};
