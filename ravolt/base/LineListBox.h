// A dialog's list of things that each have a colour: an entry's item data. Its keys and its menu become commands of the dialog.
#pragma once
#include "platform/ui/include/ListBox.h"

class CLineListBox : public CListBox {
public:
    enum Command : UINT { kAdd = 1002, kRemove = 1105, kEdit = 1106, kRemoveAll = 1140, kHideOrUnhide = 33279 };

    CLineListBox();
    BOOL PreCreateWindow(CREATESTRUCT& create) override;

protected:
    BOOL DrawItem(DRAWITEMSTRUCT& item) override;
    void OnKeyUp(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;

private:
    void OnHideOrUnhide() { PostToDialog(kHideOrUnhide); }
    void PostToDialog(Command command);
};
