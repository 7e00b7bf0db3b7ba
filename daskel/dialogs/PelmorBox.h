// The box that shows a notice of the feed.
#pragma once
#include "daskel/dialogs/SideDialog.h"

class CPelmorBox : public SideDialog {
public:
    static constexpr UINT kNumber = 118, kTitleControl = 1097, kNoticeControl = 1098;

    CPelmorBox();
    void ShowTexts(UINT title, UINT notice); // numbers of the string table
};
