// The editor over a cell. The keys that end editing go to its parent; it closes when the focus goes elsewhere in its desktop window.
#pragma once
#include "platform/ui/include/Edit.h"

class CQuoteEdit : public CEdit {
public:
    CQuoteEdit();
    void Begin(); // from now on a click elsewhere in the window ends it, also one that leaves the keys here, such as on a title
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    int OnMouseActivate(CWnd*, UINT, UINT) override { return MA_ACTIVATE; }

private:
    void OnFocusLost();
    uint32_t m_presses = 0;
};
