#include "ravolt/quotes/SelectCleardownFields.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "ravolt/base/Profile.h"

#include <algorithm>

namespace {

using Switches = CDlgSelectCleardownFields::Switches;

constexpr UINT kDialog = 1778, kUndo = 2582, kCheckAll = 2583, kCheckNone = 2584, kUseDefaults = 587;
constexpr UINT kPreviewLabel = 2585;
constexpr int kPreviewWidth = 140;
constexpr char kPreviewText[] = "While this dialog is open, all quotes show what is cleared. They come back when it closes.";
constexpr char kSection[] = "PreMarket", kValue[] = "CleardownFields";

// In the order in which their names are stored.
constexpr struct Choice {
    UINT control;
    const char* name;
    Snap::Id field;
    const char* heading = nullptr; // of the group that begins here
} kChoices[] = {
    {2581, "Open", Snap::Open, "Prices"},
    {1715, "High", Snap::High},
    {1716, "Low", Snap::Low},
    {1717, "Yest", Snap::PreviousClose},
    {1723, "AvgHL", Snap::AverageHL},
    {1724, "AvgHLC", Snap::AverageHLC},
    {1725, "AvgOHLC", Snap::AverageOHLC},
    {1726, "AvgOC", Snap::AverageOC},
    {1718, "Volume", Snap::Volume},
    {1719, "Bid", Snap::Bid, "Bid"},
    {1720, "BBid", Snap::BestBid},
    {1729, "BidSize", Snap::BidSize},
    {1730, "BBidSize", Snap::BestBidSize},
    {1735, "BidExg", Snap::BidExchange},
    {1736, "BBidExg", Snap::BestBidExchange},
    {1752, "VolAtBid", Snap::VolumeAtBid},
    {1739, "TickVolAtBid", Snap::TicksAtBid},
    {1721, "Ask", Snap::Ask, "Ask"},
    {1722, "BAsk", Snap::BestAsk},
    {1731, "AskSize", Snap::AskSize},
    {1732, "BAskSize", Snap::BestAskSize},
    {1733, "AskExg", Snap::AskExchange},
    {1734, "BAskExg", Snap::BestAskExchange},
    {1737, "VolAtAsk", Snap::VolumeAtAsk},
    {1738, "TickVolAtAsk", Snap::TicksAtAsk},
    {1740, "TickMagnitude", Snap::TickMagnitude, "Trades"},
    {1741, "ValueAtAsk", Snap::ValueAtAsk},
    {1742, "ValueAtBid", Snap::ValueAtBid},
    {1743, "BidAskSpread", Snap::Spread},
    {1744, "Net", Snap::Net, "Changes"},
    {1745, "NetPct", Snap::NetPercent},
    {1755, "NetSinceOpen", Snap::NetSinceOpen},
    {1756, "NetSinceOpenPct", Snap::NetSinceOpenPercent},
    {1754, "TickVol", Snap::Ticks},
    {1746, "Range", Snap::Range, "Ranges"},
    {1757, "TradeInRangePct", Snap::InRange},
    {1747, "RangePct", Snap::RangePercent},
    {1748, "TrueRange", Snap::TrueRange},
    {1749, "TrueRangePct", Snap::TrueRangePercent},
    {1750, "TradeInYearlyRange", Snap::InYearRange},
    {1751, "TradeInYDRangePct", Snap::Carried(159)},
    {1753, "Tick", Snap::TickHistory},
};

Switches WithAll(Switches switches, bool on) {
    for (const Choice& choice : kChoices) switches[choice.field] = on;
    return switches;
}

const std::vector<DlgRow>& ChoiceRows() {
    static const auto all = [] {
        using namespace dlg;
        std::vector<DlgRow> rows;
        for (const Choice& choice : kChoices) {
            if (choice.heading) rows.push_back(Group(choice.heading));
            rows.push_back(
                Check(choice.control, choice.name, [&choice](Switches& switches) -> int32_t& { return switches[choice.field]; }));
        }
        rows.insert(rows.end(), {Group("Preview"), Label(kPreviewLabel, kPreviewText).Size(kPreviewWidth), Buttons(), Push(IDOK, "OK"),
                                 Push(IDCANCEL, "Cancel"), Push(kUndo, "Undo Changes"), Push(kCheckAll, "Check All"),
                                 Push(kCheckNone, "Check None"), Push(kUseDefaults, "Use Defaults")});
        return rows;
    }();
    return all;
}

void ShowInAllQuotes() { pArkwellClient->SetParam(Param::CheckClearDown); } // sends every quote anew while the filter is forced on

} // namespace

void CDlgSelectCleardownFields::ReadCleardownArrayFromRegistry() {
    std::string text;
    const bool stored = GetProfileStringById(kSection, kValue, text);
    const std::vector<std::string> names = Split(text, ',');
    Switches& switches = Globals().m_abClearField = {};
    for (const Choice& choice : kChoices) switches[choice.field] = !stored || std::ranges::count(names, choice.name);
}

void CDlgSelectCleardownFields::WriteCleardownArrayToRegistry() {
    std::string text;
    for (const Choice& choice : kChoices)
        if (Globals().m_abClearField[choice.field]) text += Format("%s,", choice.name);
    WriteProfileStringById(kSection, kValue, text);
}

CDlgSelectCleardownFields::CDlgSelectCleardownFields(CWnd* parent)
    : CDialog(kDialog, "Select Cleardown Fields", ChoiceRows(), &Globals().m_abClearField, parent), m_undo(Globals().m_abClearField) {
    for (const Choice& choice : kChoices) OnControl(choice.control, BN_CLICKED, &CDlgSelectCleardownFields::OnFieldClicked);
    const auto button = [this](UINT id, const Switches& result) {
        BindCommand(id, id, BN_CLICKED, [this, result](UINT) {
            Show(result);
            return TRUE;
        });
    };
    button(kUndo, m_undo);
    button(kCheckAll, WithAll(m_undo, true));
    button(kUseDefaults, WithAll(m_undo, true));
    button(kCheckNone, WithAll(m_undo, false));
    Globals().m_bEnable_TurnCleardownFilterOn = 1;
    ShowInAllQuotes();
}

CDlgSelectCleardownFields::~CDlgSelectCleardownFields() {
    Globals().m_bEnable_TurnCleardownFilterOn = 0;
    pArkwellClient->SetParam(Param::SendQuotesAnew);
}

void CDlgSelectCleardownFields::OnFieldClicked() {
    UpdateData();
    ShowInAllQuotes();
}

void CDlgSelectCleardownFields::Show(const Switches& switches) {
    Globals().m_abClearField = switches;
    UpdateData(FALSE);
    ShowInAllQuotes();
}

void CDlgSelectCleardownFields::OnOK() {
    CDialog::OnOK();
    WriteCleardownArrayToRegistry();
}

void CDlgSelectCleardownFields::OnCancel() {
    Globals().m_abClearField = m_undo;
    CDialog::OnCancel();
}
