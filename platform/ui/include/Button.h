// Texts, pictures and groups that only show something, and buttons of all kinds.
#pragma once
#include "platform/ui/include/Wnd.h"

// clang-format off
enum StaticStyle : DWORD { SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_ICON = 3, SS_ETCHEDHORZ = 16, SS_BITMAP = 14, SS_OWNERDRAW = 13, SS_NOPREFIX = 0x80, SS_NOTIFY = 0x100 };
// clang-format on
enum StaticNotice { STN_CLICKED = 0, STN_DBLCLK = 1 };
class CStatic : public CWnd {
public:
    using CWnd::Create;
    bool Create(const std::string& text, DWORD style, const CRect& rect, CWnd* parent, UINT id = 0xFFFF);
    CIcon* SetIcon(CIcon* icon);
    void SetBitmap(const CBitmap& bitmap);

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

// clang-format off
enum ButtonStyle : DWORD {
    BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_CHECKBOX = 2, BS_AUTOCHECKBOX = 3, BS_RADIOBUTTON = 4, BS_3STATE = 5, BS_AUTO3STATE = 6,
    BS_GROUPBOX = 7, BS_AUTORADIOBUTTON = 9, BS_OWNERDRAW = 11, BS_TYPEMASK = 15, BS_ICON = 0x40, BS_BITMAP = 0x80, BS_PUSHLIKE = 0x1000,
    BS_MULTILINE = 0x2000, BS_FLAT = 0x8000
};
// clang-format on
enum ButtonNotice { BN_CLICKED = 0, BN_DOUBLECLICKED = 5, BN_SETFOCUS = 6, BN_KILLFOCUS = 7 };
enum CheckState { BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2 };
class CButton : public CWnd {
public:
    using CWnd::Create;
    bool Create(const std::string& text, DWORD style, const CRect& rect, CWnd* parent, UINT id);
    int GetCheck() const;
    void SetCheck(int state);
    void SetButtonStyle(UINT style, BOOL redraw = TRUE); // also makes it the default button while the dialog runs
    void SetBitmap(const CBitmap& bitmap);
    void Click();

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};

class CHyperLink : public CStatic {
public:
    void SetURL(const std::string& address) { m_address = address; }
    const std::string& GetURL() const { return m_address; }

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;

private:
    std::string m_address; // empty: its text
};
