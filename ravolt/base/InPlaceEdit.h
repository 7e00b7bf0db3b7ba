// A field that opens in a window for what is typed there: over a cell, or as a note on a chart. It ends when the user turns to something
// else in its desktop window, also where that leaves it the keys, as a title, an edge or a menu does.
#pragma once
#include "platform/ui/include/Edit.h"

class CInPlaceEdit : public CEdit {
public:
    CInPlaceEdit() { OnReflect(EN_KILLFOCUS, &CInPlaceEdit::OnLostFocus); }
    bool Create(DWORD style, const CRect& rect, CWnd* parent, UINT id);
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    bool HasTurnedElsewhere() const;          // the user, since he last turned to it
    static void NoteChoice() { ++s_choices; } // in a window of its own, which returns the keys as it closes

private:
    virtual void Finish() = 0; // what was typed is kept, and the field goes
    void OnLostFocus();
    void NoteHand();

    uint32_t m_presses = 0, m_menus = 0, m_choices = 0; // when he last turned to it
    static inline uint32_t s_choices = 0;
};
