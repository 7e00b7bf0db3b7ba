#include "ravolt/frame/about/TipOfTheDay.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/SmallCtrls.h"
#include "ravolt/base/PreferenceTable.h"
#include "ravolt/base/Profile.h"

#include <algorithm>
#include <random>

using namespace dlg;

constexpr UINT kTip = 1014, kShowAtStartup = 1714, kNextTip = 1718;

static const DlgRow s_rows[] = {Picture(0xFFFF, "tip"),
                                Column(),
                                Custom(kTip, [] { return std::make_unique<CRichEditCtrl>(); }).Style(WS_BORDER | WS_VSCROLL).Size(400, 200),
                                Check(kShowAtStartup, "Show tips at startup"),
                                Buttons(DlgRow::kBottom),
                                Push(kNextTip, "&Next Tip"),
                                Push(IDOK, "Close").Focus()};

CTipOfTheDay::CTipOfTheDay(CWnd* parent) : CDialog(592, "Tip of the Day", s_rows, nullptr, parent) {
    OnCommand(kNextTip, &CTipOfTheDay::ShowNextTip);
    std::shuffle(m_tips.begin() + 1, m_tips.end(), std::random_device());
}

// An empty line ends a tip, and a second one the file.
std::vector<std::string> CTipOfTheDay::LoadTips() {
    const auto open = [](CFile& file, const char* name) { return file.Open(PathJoin(GetProgramFolder(), name), CFile::typeText); };
    std::vector<std::string> tips;
    std::string tip;
    if (CFile file; open(file, "tips.unf") || open(file, "tips.txt"))
        for (std::string line; file.ReadLine(line);) {
            line = Trim(line);
            if (!line.empty())
                tip += line + " \r\n";
            else if (!tip.empty())
                tips.push_back(std::exchange(tip, ""));
            else
                break;
        }
    if (!tip.empty()) tips.push_back(tip);
    if (!tips.empty()) return tips;
    return {"Your mission, should you choose to accept it, is to create a file called tips.txt in the Ravolt directory.",
            "The tips.txt file is plain text, with a blank line to separate tips.",
            "I might be jotting down a new tip-of-the-day right now, except i am only a window and have no hands."};
}

BOOL CTipOfTheDay::OnInitDialog() {
    CheckDlgButton(kShowAtStartup, Prefs().m_bShowTipsAtStartup != 0);
    static_cast<CRichEditCtrl*>(GetDlgItem(kTip))->SetReadOnly();
    ShowNextTip();
    return CDialog::OnInitDialog();
}

void CTipOfTheDay::ShowNextTip() {
    m_shown = (m_shown + 1) % m_tips.size();
    const std::string text = R"({\rtf1\ansi\ansicpg1252\deff0\deflang1033{\fonttbl{\f0\fnil\fcharset0 Times New Roman;}}\viewkind4\uc1)"
                             R"(\pard\b\i\f0\li50\fs40 Tip of the Day\b0\i0\fs24 \par \par \pard\ri50\li50\nocwrap )"
                             + m_tips[m_shown] + R"(\par })";
    std::string_view rest = text;
    static_cast<CRichEditCtrl*>(GetDlgItem(kTip))->StreamIn([&rest](char* buffer, int size) {
        const size_t count = rest.copy(buffer, size_t(size));
        rest.remove_prefix(count);
        return int(count);
    });
}

void CTipOfTheDay::OnOK() {
    Prefs().m_bShowTipsAtStartup = int32_t(IsDlgButtonChecked(kShowAtStartup));
    StorePreference(&Preferences::m_bShowTipsAtStartup);
    CDialog::OnOK();
}
