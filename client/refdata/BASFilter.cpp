#include "client/refdata/BASFilter.h"

#include "client/refdata/Property.h"
#include "client/refdata/RefData.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>

namespace {

constexpr size_t kReadExchanges = 2; // of those that a request names

std::string_view Name(const std::array<char, 4>& exchange) {
    return {exchange.data(), size_t(std::ranges::find(exchange, '\0') - exchange.begin())};
}

} // namespace

void BASFilter::Parse(const char* parameters) {
    Clear();
    FilterAsks = GetPropertyInt(parameters, "&FilterAsk") != 0;
    FilterBids = GetPropertyInt(parameters, "&FilterBid") != 0;
    FilterTrades = GetPropertyInt(parameters, "&FilterTrade") != 0;
    FilterInfo = GetPropertyInt(parameters, "&FilterInfo") != 0;
    FilterByType = FilterAsks || FilterBids || FilterTrades || FilterInfo;
    MinVolume = uint32_t(std::max(GetPropertyInt(parameters, "&FilterVolume"), 0));
    for (const std::string& name : Split(GetPropertyText(parameters, "&FilterExg"), ',', false)) {
        if (size_t(nExchanges) == kReadExchanges) break;
        Trim(name).copy(exchanges[size_t(nExchanges++)].data(), 4);
    }
    MinPrice = float(ParseDouble(GetPropertyText(parameters, "&FilterMinPrice")));
    MaxPrice = float(ParseDouble(GetPropertyText(parameters, "&FilterMaxPrice")));
    Filtered = MinPrice != 0 || MaxPrice != 0;
}

bool BASFilter::IsFilteredOut(uint16_t flags, uint32_t size, uint32_t exchange, int32_t price, uint8_t priceType) const {
    if (FilterByType) {
        const int kind = flags & kTradeKind;
        if ((kind == kTradeBid && !FilterBids) || (kind == kTradeAsk && !FilterAsks)) return true;
        if (flags & kTradeExtended && !FilterTrades) return true;
        if (kind == 0 && !(IsTraceTrade(flags) ? FilterTrades : FilterInfo)) return true;
    }
    if (size < MinVolume || (nExchanges && IsExchangeExcluded(exchange))) return true;
    if (!Filtered) return false;
    const float value = float(PriceToDouble(price, priceType)); // rounded like the bounds, so that a price at one of them equals it
    return value < MinPrice || value > MaxPrice;
}

bool BASFilter::IsExchangeExcluded(uint32_t exchange) const {
    const auto used = std::span(exchanges).first(size_t(nExchanges));
    if (!Globals().m_LogonSettings.UseZentrik)
        return std::ranges::none_of(used, [&](const auto& name) { return Get32le(name.data()) == exchange; });
    const std::string abbreviation = TheRefData().exchanges.ExgCodeToAbbr(uint16_t(exchange)).substr(0, 4);
    return std::ranges::none_of(used, [&](const auto& name) { return CompareNoCase(Name(name), abbreviation) == 0; });
}

// A byte with the length of what follows; the price range goes without its flag.
void BASFilter::WriteMsg(ByteWriter& out) const {
    out.U8(uint8_t(GetMsgSize() - 1));
    for (const int32_t flag : {FilterByType, FilterBids, FilterAsks, FilterTrades, FilterInfo}) out.U8(uint8_t(flag));
    out.U32(MinVolume);
    out.U8(uint8_t(nExchanges));
    for (size_t i = 0; i < size_t(nExchanges); ++i) out.Write(exchanges[i].data(), 4);
    out.Float(MinPrice);
    out.Float(MaxPrice);
}

bool BASFilter::ReadMsg(ByteReader& whole) {
    Clear();
    ByteReader in(whole.Take(whole.U8()));
    BASFilter read;
    for (int32_t* flag : {&read.FilterByType, &read.FilterBids, &read.FilterAsks, &read.FilterTrades, &read.FilterInfo}) *flag = in.U8();
    read.MinVolume = in.U32();
    read.nExchanges = in.U8();
    if (size_t(read.nExchanges) > exchanges.size()) {
        E_LOG("nExgs > %d!\n", read.nExchanges, exchanges.size());
        return false;
    }
    for (size_t i = 0; i < size_t(read.nExchanges); ++i) in.Read(read.exchanges[i].data(), 4);
    read.MinPrice = in.Float();
    read.MaxPrice = in.Float();
    read.Filtered = read.MinPrice != 0 || read.MaxPrice != 0;
    if (in.bad || whole.bad) return false;
    *this = read;
    return true;
}

std::string BASFilter::GetKeyText() const {
    const auto kept = [&](int32_t flag) { return FilterByType && flag ? 1 : 0; };
    std::string text = Format("%d,%d,%d,%d,%d,", FilterByType, kept(FilterBids), kept(FilterAsks), kept(FilterTrades), kept(FilterInfo));
    for (const auto& name : exchanges) (text += Name(name)) += '-';
    return text + Format(",%d,%f,%f,%u", Filtered, Filtered ? MinPrice : 0, Filtered ? MaxPrice : 0, MinVolume);
}

std::string BASFilter::GetDescription() const {
    const auto kept = [&](int32_t flag) { return FilterByType && flag ? 1 : 0; };
    std::string names;
    for (const auto& name : exchanges)
        if (!Name(name).empty()) (names += names.empty() ? "" : "-") += Name(name);
    return Format("FilterByType=%d;FilterBids=%d;FilterAsks=%d;FilterTrades=%d;FilterInfo=%d;", FilterByType, kept(FilterBids),
                  kept(FilterAsks), kept(FilterTrades), kept(FilterInfo))
           + "FilterExchanges={" + names + "}FilterPrice={"
           + Format("Filtered=%d;MinPrice=%f;MaxPrice=%f;", Filtered, Filtered ? MinPrice : 0, Filtered ? MaxPrice : 0) + "}";
}
