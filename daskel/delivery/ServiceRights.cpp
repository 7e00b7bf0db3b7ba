#include "daskel/delivery/ServiceRights.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/records/Headline.h"
#include "daskel/records/QuoteRecord.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kHighestService = 10000;
constexpr int kFundFlag = 14;                           // in the first service text
constexpr int kOptionFlagOfM = 71, kOptionFlagOfB = 70; // in the second

bool IsOpenKind(int kind) { return kind == kWildcardChain || kind == kMessageName || kind == kCommandWord || kind == kFilteredChain; }
bool HasOwnExchange(char letter) { return letter != 0 && letter != kNoOwnExchange; }

} // namespace

ServiceRights::ServiceRights(const CDkAuth& user) : m_flags1(user.serviceFlags1), m_flags2(user.serviceFlags2) {
    for (const std::string& text : Split(user.serviceList, '|', false)) {
        const int number = ParseInt(text);
        if (number > kHighestService) {
            m_services.clear();
            return;
        }
        if (number < 0) continue;
        m_services.resize(std::max(m_services.size(), size_t(number) + 1));
        m_services[size_t(number)] = true;
    }
}

ServiceRights ServiceRights::Local() {
    ServiceRights rights;
    rights.m_flags1 = rights.m_flags2 = AllServicesText();
    rights.m_local = true;
    return rights;
}

bool ServiceRights::HasAnyService(std::span<const uint32_t> numbers) const {
    return std::ranges::any_of(numbers, [this](uint32_t number) { return HasService(number); });
}

bool ServiceRights::CanSend(const RecordRights& record) const {
    const int kind = record.symbolKind;
    const char letter = record.serviceLetter;
    if (m_local || record.open || IsOpenKind(kind)) return true;
    if (Options().internetConnection == 0) return true; // what the receiver brings is paid for as a whole

    if (record.optionServices && (kind == kFuture || kind == kFutureOption || kind == kSpread)) {
        if (letter == 'M' && ReadServiceBits(m_flags2, kOptionFlagOfM)) return true;
        if (letter == 'B' && ReadServiceBits(m_flags2, kOptionFlagOfB)) return true;
    }
    if ((letter == 0 && kind == kMutualFund) || kind == kMoneyFund) return ReadServiceBits(m_flags1, kFundFlag);
    if (letter == 0 && kind == kIndex) return true;
    if (kind == kGainer && record.exchangeArgument == 0) return true;
    return HasOwnExchange(letter) ? HasExchange(record) : HasAnyService(record.services);
}

bool ServiceRights::HasExchange(const RecordRights& record) const {
    if (HasExchangeEntitlement(record.serviceLetter, m_flags1, m_flags2)) return true;
    if (record.byServices) return HasAnyService(record.services);
    const std::optional<int> service = GetExchangeServiceNumber(record.serviceLetter);
    return service && HasService(*service);
}

bool ServiceRights::CanSendRecord(const CDkTables& tables, const CDBBase& record) const {
    std::vector<uint32_t> codes;
    return m_local || CanSend(GetRecordServiceCodes(tables, record, codes));
}

RecordRights GetRecordServiceCodes(const CDkTables& tables, const CDBBase& record, std::vector<uint32_t>& codes) {
    // A quote's image is judged as its updates are.
    const auto* quote = dynamic_cast<const CQuoteRecord*>(&record);
    RecordRights rights = quote ? quote->Rights() : RecordRights{.serviceLetter = record.ExchangeLetter(), .symbolKind = record.kind};
    codes.assign(rights.services.begin(), rights.services.end());

    std::vector<int> named;
    if (const auto* headline = dynamic_cast<const CHeadline*>(&record))
        named = tables.GetServiceCodes({&headline->GetServiceCode(), 1}, CDkTables::kNewsServices);
    else if (Options().dataFeed == 1)
        tables.AppendServiceCodes(GetExchangeName(rights.serviceLetter), named);
    else if (const std::optional<int> service = GetExchangeServiceNumber(rights.serviceLetter))
        codes.push_back(uint32_t(*service));
    codes.insert(codes.end(), named.begin(), named.end());
    rights.services = codes;
    return rights;
}
