#include "ravolt/settings/CleardownPage.h"

#include "ravolt/quotes/SelectCleardownFields.h"

using namespace dlg;
using G = CGlobals;

constexpr UINT kNeverClear = 267, kClear = 271, kFromClose = 2548, kFromTime = 2549, kTime = 2468, kTimeLabel = 2553;
constexpr UINT kSelectFields = 2580, kUndo = 2563, kUseDefaults = 587;
constexpr int kSecondsPerTimeUnit = 2;

static std::vector<DlgRow> CleardownRows(int32_t& fromSecond) {
    DlgRow moneyFunds = Check(2575, "Money Funds", Drafted(&G::m_bExcludeMoneyFundsFromCleardown));
    moneyFunds.hidden = !Globals().m_bEnable_ExcludeMoneyFundsFromCleardown;
    return {Explanation("The Cleardown tab allows the user to define a policy for clearing SnapshotSet fields outside the primary trading "
                        "session. Please select from the following:"),
            Radio(Drafted(&G::m_nPreMarketAction),
                  {{kNeverClear, "Never clear fields. All values will remain in their respective fields if no activity has occurred."},
                   {kClear, "Clear fields. Outside the main session, fields such as high and low will be cleared in this time range:"}}),
            Group("From..."),
            Line(""),
            Radio(Drafted(&G::m_nPreMarketFrom), {{kFromClose, "... market close"}, {kFromTime, "... a specific time:"}}).If(kClear),
            Time(kTime, "", [&fromSecond](PreferenceDraft&) -> int32_t& { return fromSecond; }),
            Label(kTimeLabel, "(Eastern) after close"),
            Group("Through..."),
            Radio(Drafted(&G::m_nPreMarketTo), {{2550, "... start of premarket"}, {2551, "... start of main session"}}).If(kClear),
            Group("Exclude from Cleardown..."),
            Line(""),
            Check(2572, "Options", Drafted(&G::m_bExcludeOptionsFromCleardown)),
            Check(2573, "Indices", Drafted(&G::m_bExcludeIndicesFromCleardown)),
            Check(2574, "Mutual Funds", Drafted(&G::m_bExcludeMutualFundsFromCleardown)),
            moneyFunds,
            Buttons(DlgRow::kBottom),
            Push(kSelectFields, "Select Fields to Clear"),
            Push(kUndo, "Undo Changes"),
            Push(kUseDefaults, "Use Defaults")};
}

CMainPropertyPage_Cleardown::CMainPropertyPage_Cleardown() : PreferencePage(kCleardownPage, 516, "Cleardown", CleardownRows(m_fromSecond)) {
    for (const UINT id : {kNeverClear, kClear, kFromClose, kFromTime}) OnCommand(id, &CMainPropertyPage_Cleardown::EnableTime);
    OnCommand(kSelectFields, &CMainPropertyPage_Cleardown::OnSelectFields);
    OnCommand(kUndo, &CMainPropertyPage_Cleardown::OnUndo);
    OnCommand(kUseDefaults, &CMainPropertyPage_Cleardown::OnUseDefaults);
}

void CMainPropertyPage_Cleardown::DoDataExchange(CDataExchange& dx) {
    ETime& from = m_draft[&G::m_tPreMarketFromTime];
    m_fromSecond = int32_t(from.GetTimeOfDay()) * kSecondsPerTimeUnit;
    PreferencePage::DoDataExchange(dx);
    from = from.GetDate() + ETime(uint32_t(m_fromSecond / kSecondsPerTimeUnit));
    EnableTime();
}

void CMainPropertyPage_Cleardown::EnableTime() { Enable({kTime, kTimeLabel}, IsDlgButtonChecked(kClear) && IsDlgButtonChecked(kFromTime)); }

void CMainPropertyPage_Cleardown::OnSelectFields() { CDlgSelectCleardownFields(this).DoModal(); }

void CMainPropertyPage_Cleardown::OnUndo() {
    m_draft.Revert();
    ApplyNow();
}

void CMainPropertyPage_Cleardown::OnUseDefaults() {
    for (const auto member :
         {&G::m_nPreMarketAction, &G::m_nPreMarketFrom, &G::m_nPreMarketTo, &G::m_bExcludeOptionsFromCleardown,
          &G::m_bExcludeIndicesFromCleardown, &G::m_bExcludeMutualFundsFromCleardown, &G::m_bExcludeMoneyFundsFromCleardown})
        m_draft[member] = 1; // the second choice of each pair, and every box checked
    m_draft[&G::m_tPreMarketFromTime] = ETime();
    ApplyNow();
}

void CMainPropertyPage_Cleardown::ApplyNow() {
    UpdateData(FALSE);
    UpdateEnabled();
    RunPreferenceEffects(m_draft.Commit());
}
