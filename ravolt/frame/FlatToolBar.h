// The toolbar of all bars of the frame. Its layout is a plain function over button records.
#pragma once
#include "platform/ui/include/ToolBar.h"

#include <span>
#include <vector>

class CFlatToolBar : public CToolBar {
public:
    CSize CalcFixedLayout(BOOL stretch, BOOL horizontal) override;
    CSize CalcDynamicLayout(int length, DWORD mode) override;
};

CSize ToolBarSize(std::span<const TBBUTTON> buttons, CSize button);    // hidden buttons don't count
int WrapToolBar(std::span<TBBUTTON> buttons, CSize button, int width); // sets the wrap states; answers the number of rows
