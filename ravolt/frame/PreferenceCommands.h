// Opens the preferences sheet, and brings what was changed in it to the libraries and the open windows.
#pragma once
#include "ravolt/frame/FramePart.h"

class CMainPropertySheet;

class PreferenceCommands : public FramePart {
public:
    explicit PreferenceCommands(CMainFrame& frame);
    void ShowOptionsSheet(WPARAM page); // an OptionsPage; a sheet that is open turns to it

private:
    LRESULT OnChanged(WPARAM effects, LPARAM);

    CMainPropertySheet* m_sheet = nullptr; // while it is open
};
