#include "daskel/dialogs/PelmorBox.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

namespace {

using namespace dlg;
const DlgRow kRows[] = {Label(CPelmorBox::kTitleControl, ""), Label(CPelmorBox::kNoticeControl, "").Size(420, 72), Buttons(DlgRow::kBottom),
                        Push(IDOK, "OK")};

std::string TextOr(UINT id, const char* fallback) {
    const std::string text = LoadString(id);
    return text.empty() ? fallback : text;
}

} // namespace

// It opens and closes by itself. From who works in another program it takes no keys, which the desktop would then give to the frame.
CPelmorBox::CPelmorBox() : SideDialog(kNumber, "Notification", kRows) { m_takesKeys = GetActiveWindow() != nullptr; }

void CPelmorBox::ShowTexts(UINT title, UINT notice) {
    const std::string heading = TextOr(title, "ERROR");
    SetDlgItemText(kTitleControl, heading);
    SetDlgItemText(kNoticeControl, TextOr(notice, "Zentrik Data Manager Error"));
    if (CWnd* label = GetDlgItem(kTitleControl)) label->ShowWindow(Trim(heading).empty() ? SW_HIDE : SW_SHOW);
    FitContent();
}
