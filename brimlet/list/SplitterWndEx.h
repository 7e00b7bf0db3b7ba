// A splitter that hides rows and keeps its layout in the profile. A member of the view that it fills.
#pragma once
#include "platform/ui/include/SplitterWnd.h"

class CSplitterWndEx : public CSplitterWnd {
public:
    void ShowRow(int row, bool show);
    void KeepLayoutIn(const std::string& section); // takes what is stored there, if that is for as many rows
    void RecalcLayout() override;

private:
    std::vector<RowInfo> Layout() const;
    void LayOutWithRoomBelow();

    std::string m_section;
    int m_heightAtDrag = INT_MAX; // as high as then, the user's choice holds whatever it leaves below
    std::vector<RowInfo> m_saved; // all windows share the section: one that hasn't changed doesn't overwrite another's
};
