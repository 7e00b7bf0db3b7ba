#include "ravolt/base/BASFilterDialog.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <algorithm>

using namespace dlg;

using Options = BidAskSalesFilteringOptions;
constexpr UINT kByType = 1004, kByVolume = 1009, kByExchange = 1092, kByPrice = 1019;

// clang-format off
static const DlgRow s_rows[] = {
    Group("Type"),
        Check(kByType, "Filter by Type:", &Options::m_bFilterByType),
        Check(1005, "Trades", &Options::m_bTrades).If(kByType),
        Check(1006, "Bids", &Options::m_bBids).If(kByType),
        Check(1007, "Asks", &Options::m_bAsks).If(kByType),
        Check(1012, "Info", &Options::m_bInfo).If(kByType),
    Group("Volume"),
        Check(kByVolume, "Filter by Volume", &Options::m_bFilterByVolume),
        Number(1008, "Minimum:", &Options::m_dwVolume).If(kByVolume),
    Group("Exchange"),
        Check(kByExchange, "Filter by Exchange", &Options::m_bFilterByExchange),
        Text(1010, "Exchanges:", &Options::m_strExchanges).If(kByExchange),
    Group("Price (Decimal Notation)"),
        Check(kByPrice, "Filter by Price", &Options::m_bFilterByPrice),
        Number(1020, "Maximum:", &Options::m_fMaxPrice).If(kByPrice),
        Number(1018, "Minimum:", &Options::m_fMinPrice).If(kByPrice),
    Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Close"),
};
// clang-format on

DlgBASFilter::DlgBASFilter(CWnd* parent) : CDialog(152, "Time and Bid Ask Sales Filter", s_rows, &m_options, parent) {}

bool BidAskSalesFilteringOptions::LeavesOutTrades() const {
    return m_bFilterByVolume || m_bFilterByExchange || m_bFilterByPrice || (m_bFilterByType && !m_bTrades);
}

std::string BidAskSalesFilteringOptions::NoTicksNotice(const std::string& symbol) const {
    return Format(LeavesOutTrades() ? "No ticks of %s pass the filter." : "No ticks of %s to show.", symbol);
}

bool DlgBASFilter::IsTypeFilterActive() const {
    return m_options.m_bFilterByType && (m_options.m_bBids || m_options.m_bAsks || m_options.m_bTrades || m_options.m_bInfo);
}

std::string DlgBASFilter::GetDescription() const {
    const Options& o = m_options;
    const auto yes = [](int32_t on) { return on ? "Y" : "N"; };
    std::string text;
    if (IsTypeFilterActive())
        text += Format("Bids=%s Asks=%s Trades=%s Info=%s", yes(o.m_bBids), yes(o.m_bAsks), yes(o.m_bTrades), yes(o.m_bInfo));
    if (o.m_bFilterByVolume) text += Format(" Vol>=%u", o.m_dwVolume);
    if (o.m_bFilterByExchange) text += Format(" Exgs=%s", o.m_strExchanges);
    if (o.m_bFilterByPrice) text += Format(" MinPrice=%.7g MaxPrice=%.7g", o.m_fMinPrice, o.m_fMaxPrice);
    return text.empty() ? "" : " (" + text + ")";
}

void DlgBASFilter::AppendRequestParameters(std::string& expr) const {
    const Options& o = m_options;
    std::string text;
    if (IsTypeFilterActive())
        text += Format("&FilterBid=%d&FilterAsk=%d&FilterTrade=%d&FilterInfo=%d", o.m_bBids, o.m_bAsks, o.m_bTrades, o.m_bInfo);
    if (o.m_bFilterByVolume) text += Format("&FilterVolume=%u", o.m_dwVolume);
    if (o.m_bFilterByPrice) text += Format("&FilterMinPrice=%f&FilterMaxPrice=%f", o.m_fMinPrice, o.m_fMaxPrice);
    if (o.m_bFilterByExchange) {
        std::string exchanges = o.m_strExchanges;
        std::ranges::replace_if(
            exchanges, [](char c) { return c == ' ' || c == ';'; }, ','); // as people part them, too
        text += "&FilterExg=" + exchanges;
    }
    if (!text.empty()) expr += "," + text;
}

// ---- In layouts and workspaces

static constexpr int32_t Options::*kSwitches[] = {&Options::m_bFilterByExchange,
                                                  &Options::m_bFilterByVolume,
                                                  &Options::m_bAsks,
                                                  &Options::m_bBids,
                                                  &Options::m_bTrades,
                                                  &Options::m_bInfo};

void DlgBASFilter::Save(StreamData& stream) const {
    stream.OpenBlock();
    for (const auto member : kSwitches) stream.PutLong(m_options.*member);
    stream.PutDWord(m_options.m_dwVolume);
    stream.PutLong(m_options.m_bFilterByPrice);
    stream.PutFloat(&m_options.m_fMaxPrice);
    stream.PutFloat(&m_options.m_fMinPrice);
    stream.PutLong(m_options.m_bFilterByType);
    stream.PutString(m_options.m_strExchanges);
    stream.CloseBlock();
}

void DlgBASFilter::Load(StreamData& stream) {
    stream.OpenBlock();
    for (const auto member : kSwitches) m_options.*member = stream.GetLong();
    m_options.m_dwVolume = stream.GetDWord();
    m_options.m_bFilterByPrice = stream.GetLong();
    stream.GetFloat(&m_options.m_fMaxPrice);
    stream.GetFloat(&m_options.m_fMinPrice);
    m_options.m_bFilterByType = stream.GetLong();
    m_options.m_strExchanges = stream.GetString();
    stream.CloseBlock();
    constexpr float kFormerHighestPrice = 9999; // an index lies above
    if (!m_options.m_bFilterByPrice && m_options.m_fMaxPrice == kFormerHighestPrice) m_options.m_fMaxPrice = Options::kHighestPrice;
}
