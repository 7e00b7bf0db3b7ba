// The field in which a note is typed on a chart. It grows with its text.
#pragma once
#include "platform/ui/include/DC.h"
#include "ravolt/base/InPlaceEdit.h"

class CDynaEditCtrl : public CInPlaceEdit {
public:
    // The user is done, or has turned to something else in this window: the owner reads the text and destroys the field.
    // `fold` hears that the click that has opened it was the first of a double click.
    CDynaEditCtrl(std::function<void()> finish, std::function<void()> fold);
    bool Create(CPoint at, const CRect& room, CWnd* parent, UINT id); // a long text moves it left, so that it stays in the room
    void SetEditFont(const LOGFONT& font);
    void SetTextColor(COLORREF color);
    void SetBackColor(COLORREF color);

protected:
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    CBrush* OnReflectedCtlColor(CDC& dc, UINT kind) override;

private:
    void Finish() override { m_finish(); }
    void FitText();

    std::function<void()> m_finish, m_fold;
    uint32_t m_opened = 0; // by this press of the mouse, if by one
    CPoint m_corner;
    CRect m_room;
    CFont m_font;
    CBrush m_brush;
    COLORREF m_crText = 0, m_crBack = 0xFFFFFF;
    int m_minWidth = 24, m_extraWidth = 8;
    bool m_ownGround = false; // else the parent's
};
