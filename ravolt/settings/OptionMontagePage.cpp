#include "ravolt/settings/OptionMontagePage.h"

#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotIds.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/include/Edit.h"
#include "ravolt/base/MontageSettings.h"

#include <utility>

using namespace dlg;
using G = CGlobals;

constexpr UINT kOwnRate = 2513, kFromSymbol = 2515, kSymbol = 2511, kFactor = 2512, kCurrentRate = 2510, kRecalc = 2514, kPollTimer = 2000;
constexpr UINT kPollMs = 250;

static std::vector<DlgRow> RateRows() {
    constexpr int kValueWidth = 112;
    return {Group("Risk-Free Interest Rate"),
            Radio(Drafted(&G::m_nHowInterestRateCalculated),
                  {{kOwnRate, "User-Specified Yearly Rate, %"}, {kFromSymbol, "Calculated Continuously from Symbol"}}),
            Number(2508, "Yearly Rate, %:", Drafted(&G::m_dUserInterestRateYearlyPercent), 0, kHighestInterestRate).If(kOwnRate),
            Group("Yearly Rate, %, At The Moment"),
            Line("Symbol:"),
            Text(kSymbol, "", Drafted(&G::m_sInterestRateSymbol)).Style(ES_UPPERCASE).Size(kValueWidth).If(kFromSymbol),
            Label(kNoId, "x"),
            Number(kFactor, "Factor:", Drafted(&G::m_dSymbolInterestRateFactor), 0, 10000).If(kFromSymbol),
            Label(kNoId, "="),
            Label(kCurrentRate, "").Size(kValueWidth).If(kFromSymbol),
            Push(kRecalc, "Recalc").If(kFromSymbol)};
}

CMainPropertyPage_OptionMontage::CMainPropertyPage_OptionMontage()
    : PreferencePage(kOptionMontagePage, 1767, "Option Montage", RateRows()) {
    m_keepsEnter = true; // whoever ends a number with it doesn't mean to close the sheet
    OnCommand(kRecalc, &CMainPropertyPage_OptionMontage::OnRecalc);
    for (const UINT id : {kSymbol, kFactor})
        BindCommand(id, id, EN_CHANGE, [this](UINT) {
            StartPolling();
            return TRUE;
        });
}

BOOL CMainPropertyPage_OptionMontage::OnInitDialog() {
    PreferencePage::OnInitDialog();
    StartPolling();
    return TRUE;
}

void CMainPropertyPage_OptionMontage::OnDestroy() {
    StopPolling();
    PreferencePage::OnDestroy();
}

BOOL CMainPropertyPage_OptionMontage::OnKillActive() {
    if (!PreferencePage::OnKillActive()) return FALSE;
    if (!m_isNoRate || !IsDlgButtonChecked(kFromSymbol)) return TRUE;
    const std::string reason = GetDlgItemText(kCurrentRate);
    AfxMessageBox(reason + (reason.ends_with('.') ? "" : "."), MB_ICONEXCLAMATION);
    GotoDlgCtrl(GetDlgItem(kSymbol));
    return FALSE;
}

void CMainPropertyPage_OptionMontage::OnRecalc() {
    if (UpdateData()) StartPolling();
}

void CMainPropertyPage_OptionMontage::StartPolling() {
    StopPolling();
    m_isNoRate = false;
    SetDlgItemText(kCurrentRate, "...");
    SetTimer(kPollTimer, kPollMs, [this] { Poll(); });
}

void CMainPropertyPage_OptionMontage::Poll() {
    const auto show = [this](const std::string& text) {
        SetDlgItemText(kCurrentRate, text);
        StopPolling();
    };
    const auto refuse = [&] {
        m_isNoRate = true; // else all montages would count without interest
        show("Symbol not found.");
    };
    if (!m_quote) {
        m_quote = pArkwellClient->CreateSnapshotSet(Trim(GetDlgItemText(kSymbol)).c_str());
        if (m_quote)
            m_quote->Init();
        else if (!pArkwellClient->WasRefusedForNow())
            refuse();
        return;
    }
    double price = 0;
    m_quote->EnterRead();
    const bool priced = m_quote->GetDouble(Snap::Last, &price) || m_quote->GetDouble(Snap::PreviousClose, &price);
    m_quote->LeaveRead();
    if (priced) {
        const double rate = price * ParseDouble(PlainNumber(GetDlgItemText(kFactor)).value_or(""));
        m_isNoRate = rate < 0 || rate > kHighestInterestRate;
        show(Format(m_isNoRate ? "%.6g is no rate" : "%.6g", rate));
    } else if (m_quote->GetSymbolStatus() == SymbolStatus::NotFound)
        refuse();
}

void CMainPropertyPage_OptionMontage::StopPolling() {
    KillTimer(kPollTimer);
    if (m_quote) pArkwellClient->DeleteSnapshotSet(std::exchange(m_quote, nullptr));
}
