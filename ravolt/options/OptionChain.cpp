#include "ravolt/options/OptionChain.h"

#include "ECommon/Globals.h"
#include "ECommon/OptionSymbolSetRequest.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/Quillmod.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/options/DateCalc.h"
#include "ravolt/quotes/SplitSince.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

// Before the day's first trade there is only yesterday's.
static double NewestPrice(const LiveRow& row) {
    const double last = PriceOf(row, Snap::Last);
    return last != 0 ? last : PriceOf(row, Snap::PreviousClose);
}

// On the morning of a split the strikes are in new shares, and the quote still in old ones. 1 on all other days.
static double SharesForShown(const LiveRow& underlying) {
    const std::string& symbol = underlying.GetOpenedExpr();
    const auto shown = underlying.GetSet() ? DayOfShares(symbol, *underlying.GetSet()) : std::nullopt;
    return shown ? SplitSince(symbol, *shown, pArkwellClient->GetServerETime().GetDate()).shares : 1;
}

static double PriceAmongStrikes(const LiveRow& underlying) { return NewestPrice(underlying) / SharesForShown(underlying); }

OptionChain::OptionChain(std::function<void()> onRowChange, std::function<void()> wake)
    : m_wake(std::move(wake)), m_inputs([this] {
          if (m_waitsForPrice || m_waitsForVolatility) m_wake();
      }),
      m_chainSet(m_wake),
      m_rows(std::move(onRowChange), [](LiveRows& live, QuoteRowKind kind) { return std::make_unique<OptionRecord>(live, kind); }) {}

// ---- From the symbol to the request

void OptionChain::ChangeUnderlying(const std::string& symbol, const MontageSettings& settings) {
    m_settings = settings;
    m_isRenewal = false;
    if (CompareNoCase(symbol, m_underlying.GetOpenedExpr()) != 0 && CompareNoCase(symbol, m_underlying.GetExpr()) != 0) {
        PutAside(m_rows.TakeAll());
        Forget();
        m_underlying.Open(symbol);
    }
    m_waitsForPrice = !symbol.empty();
    m_wake();
}

void OptionChain::Forget() {
    m_chainSet.Close();
    m_rows.Assign({});
    m_listed.clear();
    m_lastRequest.clear();
    m_future.clear();
    m_pastFutures.clear();
    m_volatility.SetLines({});
    m_waitsForVolatility = false;
    m_answer = Answer::None;
}

void OptionChain::CreateInterestRateSet() {
    m_interestRate.Open(Globals().m_sInterestRateSymbol);
    m_waitsForVolatility = !m_listed.empty();
}

void OptionChain::Reconnect() {
    m_underlying.Restore();
    m_interestRate.Restore();
    m_volatility.SubscribeAll();
    if (m_lastRequest.empty() && m_underlying.GetSet()) m_waitsForPrice = true;
    m_wake();
}

// The service goes on listing what is over until it begins its next day, so that is asked about each hour.
void OptionChain::RenewOutdated() {
    constexpr double kFarMove = 0.002; // an index has strikes less than a hundredth apart; an answer with the same options changes nothing
    if (m_lastRequest.empty() || m_waitsForPrice) return;
    const double price = PriceAmongStrikes(m_underlying);
    const bool moved =
        m_settings.strikes != MontageSettings::kAllStrikes && price != 0 && std::abs(price - m_askedPrice) > m_askedPrice * kFarMove;
    const int64_t hour = Now() / kSecondsPerHour;
    if (!moved) {
        if (hour == m_hourOfRenewal) return;
        const int today = DateCalc_Today();
        bool expired = m_askedDay != today || m_volatility.HasExpired(); // the second month may follow without one of its own options
        for (int index = 0; index < m_rows.Count() && !expired; ++index) expired = At(index) && At(index)->HasExpired(today);
        if (!expired) return;
        m_hourOfRenewal = hour;
    }
    m_lastRequest.clear();
    m_waitsForPrice = m_isRenewal = true;
    m_wake();
}

void OptionChain::CheckUnderlyingReady() {
    const double price = PriceAmongStrikes(m_underlying);
    if (price == 0) return;
    m_waitsForPrice = false;
    const std::string request = BuildChainRequest(price);
    if (CompareNoCase(request, m_lastRequest) == 0) return;
    m_lastRequest = request;
    m_askedPrice = price;
    m_askedDay = DateCalc_Today();
    m_chainSet.Request(request);
}

std::string OptionChain::BuildChainRequest(double price) const {
    constexpr const char *kTypes[] = {"[Any]", "Calls", "Puts"}, *kExercises[] = {"", "A", "E"};
    COptionSymbolSetRequest request;
    request.m_root = Upper(SymbolPart(m_underlying.GetExpr()));
    if (!Globals().m_LogonSettings.UseZentrik) return request.ToText(); // the other service knows no filters
    request.m_putCall = kTypes[m_settings.type];
    request.m_expirations = m_settings.months.GetCode();
    request.m_strikeRange = std::to_string(m_settings.strikes);
    request.m_price = Format("%g", price);
    request.m_tail = kExercises[m_settings.exercise];
    return request.ToText();
}

// ---- What the user has entered

static bool IsEntered(const QuoteRecord* row) { return row && (row->IsQuote() ? row->HasEntries() : row->Kind() == QuoteRowKind::Total); }

// What was entered before a roll stays in sight, but doesn't go on to the next contract.
std::string OptionChain::ContractOf(const QuoteRecord& entered) const {
    const std::string future = FutureOfOption(entered.GetOpenedExpr());
    return std::ranges::count(m_pastFutures, future) || IsOfPastContract(entered) ? future : Contract();
}

void OptionChain::PutAside(std::vector<SheetRows::Row> rows) {
    for (SheetRows::Row& row : rows) {
        if (!IsEntered(row.get())) continue;
        row->Release();
        EntriesOf(ContractOf(*row), m_aside).push_back(std::move(row));
    }
}

// The montage of "ES 1!" keeps what was held to the end of an earlier contract, as that of a stock does.
bool OptionChain::IsOfPastContract(const QuoteRecord& entered) const {
    const std::string future = FutureOfOption(entered.GetOpenedExpr());
    const auto root = [](const std::string& name) { return name.substr(0, name.find(' ')); };
    return entered.HasExpired() && NamesPosition(m_underlying.GetOpenedExpr()) && !future.empty() && future != m_future
           && root(future) == root(m_future);
}

// Also an option on this future that was entered in the montage of another one, as before a roll.
std::vector<SheetRows::Row> OptionChain::TakeBack() {
    std::vector<SheetRows::Row> rows;
    for (auto& [underlying, aside] : m_aside) {
        const bool isOwn = IsSameSymbol(underlying, Contract()) || IsSameSymbol(underlying, m_underlying.GetOpenedExpr());
        const auto taken = std::ranges::stable_partition(aside, [&](const SheetRows::Row& row) {
            return !isOwn && !IsOfPastContract(*row) && (m_future.empty() || FutureOfOption(row->GetOpenedExpr()) != m_future);
        });
        std::ranges::move(taken, std::back_inserter(rows));
        aside.erase(taken.begin(), taken.end());
    }
    std::erase_if(m_aside, [](const auto& entries) { return entries.rows.empty(); });
    return rows;
}

std::vector<OptionEntries<const QuoteRecord*>> OptionChain::Entries() const {
    std::vector<OptionEntries<const QuoteRecord*>> all;
    for (const auto& [underlying, rows] : m_aside)
        for (const SheetRows::Row& row : rows) EntriesOf(underlying, all).push_back(row.get());
    for (int index = 0; index < m_rows.Count(); ++index)
        if (IsEntered(m_rows.At(index))) EntriesOf(ContractOf(*m_rows.At(index)), all).push_back(m_rows.At(index));
    return all;
}

void OptionChain::ReplaceEntries(std::vector<OptionEntries<SheetRows::Row>> entries) {
    PutAside(m_rows.TakeAll());
    Forget();
    for (auto& [underlying, rows] : entries) EntriesOf(underlying, m_aside) = std::move(rows);
}

// ---- From the answer to the rows

LastDay OptionChain::UnderlyingsLastDay() const {
    LastDay day;
    if (m_underlying.GetSet()) day.Read(*m_underlying.GetSet());
    return day;
}

bool OptionChain::Work(const OptionRecord* chosen) {
    const bool isOver = m_waitsForPrice && UnderlyingsLastDay().IsOver(); // no list will come, but what was entered is still to be seen
    if (isOver) {
        m_waitsForPrice = false;
        SetRows({});
    }
    if (m_waitsForPrice) CheckUnderlyingReady();
    const bool replaced = (m_chainSet.IsReady() && OnChainReady(chosen)) || isOver;
    const bool hasRate = !Globals().m_nHowInterestRateCalculated || NewestPrice(m_interestRate) != 0;
    if (m_waitsForVolatility && hasRate && ReadMarket().volatility) {
        m_waitsForVolatility = false;
        MarkAnalyticsDue();
    }
    return replaced;
}

bool OptionChain::OnChainReady(const OptionRecord* chosen) {
    std::vector<std::string> symbols, remarks;
    for (std::string& text : m_chainSet.TakeTexts()) (text.starts_with(';') ? remarks : symbols).push_back(std::move(text));
    const Answer answer = !symbols.empty() ? Answer::Options : remarks.empty() ? Answer::NoOptions : Answer::NoneChosen;
    const bool isSameAnswer = std::exchange(m_answer, answer) == answer;
    // A symbol without options and a market that is away answer alike. The user's positions must outlast the second.
    if (symbols.empty() && remarks.empty()) {
        m_lastRequest.clear();
        return false;
    }
    m_volatility.SetLines(remarks);
    m_waitsForVolatility = !remarks.empty();
    if (symbols == m_listed && (isSameAnswer || !symbols.empty())) return false; // where nothing is listed there may be positions
    SetRows(symbols, m_isRenewal ? chosen : nullptr);
    return true;
}

static bool HasAnsweredQuote(const LiveRow& row) {
    return row.GetSet() && row.GetSet()->GetSymbolStatus() == SymbolStatus::Known && !row.GetSet()->IsRequestPending();
}

std::string OptionChain::Notice() const {
    if (m_rows.Count()) return "";
    if (const LastDay contract = UnderlyingsLastDay(); contract.IsOver()) return contract.Notice();
    if (m_waitsForPrice && HasAnsweredQuote(m_underlying)) return Format("No recent prices of %s.", m_underlying.GetExpr());
    if (m_answer == Answer::NoOptions) return Format("No options on %s are listed.", m_underlying.GetExpr());
    if (m_answer == Answer::NoneChosen) return "No option has the months, strikes and type that the toolbar asks for.";
    return "";
}

bool OptionChain::Lacks(const std::string& option) const {
    if (m_waitsForPrice || m_listed.empty()) return false;
    for (int index = 0; index < m_rows.Count(); ++index) // by its strike a row is known only once its quote has come
        if (const OptionRecord* row = At(index); row && (row->IsNamed(option) || (row->m_ofChain && !row->Contract().IsKnown())))
            return false;
    return true;
}

void OptionChain::SetRows(const std::vector<std::string>& symbols, const OptionRecord* staying) {
    std::unordered_map<std::string, SheetRows::Row> old; // a row that was put aside names its exchange
    SheetRows::Row total;
    std::vector<SheetRows::Row> known = m_rows.TakeAll(), rows, apart;
    const std::string future = FutureOfOption(symbols.empty() ? m_volatility.OwnOption() : symbols.front());
    if (!future.empty() && future != m_future) {
        if (!m_future.empty()) m_pastFutures.push_back(m_future);
        m_future = future;
    }
    std::ranges::move(TakeBack(), std::back_inserter(known));
    for (SheetRows::Row& row : known) {
        if (row && row->Kind() == QuoteRowKind::Total) {
            total = std::move(row);
        } else if (row && row->IsQuote() && row->HasExpired()) { // its name means another option later
            row->Release();
            if (row->HasEntries()) rows.push_back(std::move(row)); // first, as its month was, also in a montage that isn't sorted
        } else if (row && row->IsQuote() && !old.try_emplace(GetSymbolWithoutPrefix(row->GetOpenedExpr()), std::move(row)).second) {
            apart.push_back(std::move(row)); // a second position in the same option
        }
    }
    for (const std::string& symbol : symbols) {
        auto kept = old.extract(GetSymbolWithoutPrefix(symbol));
        rows.push_back(kept ? std::move(kept.mapped()) : m_rows.Make(symbol));
        if (rows.back()->IsQuote()) static_cast<OptionRecord&>(*rows.back()).m_ofChain = true;
    }
    for (auto& [symbol, row] : old) // another choice of strikes leaves what the user has entered
        apart.push_back(std::move(row));
    std::erase_if(apart, [&](const SheetRows::Row& row) { return !row->HasEntries() && row.get() != staying; });
    for (const SheetRows::Row& row : apart)
        static_cast<OptionRecord&>(*row).m_ofChain = false; // "ES 2!" may have gone on to the next future
    std::ranges::move(apart, std::back_inserter(rows));
    if (total) rows.push_back(std::move(total));
    m_rows.Assign(std::move(rows));
    m_listed = symbols;
}

// ---- Analytics

double OptionChain::GetInterestRatePercent() const {
    const CGlobals& globals = Globals();
    if (!globals.m_nHowInterestRateCalculated) return globals.m_dUserInterestRateYearlyPercent;
    const double rate = NewestPrice(m_interestRate) * globals.m_dSymbolInterestRateFactor;
    return rate <= kHighestInterestRate ? std::max(rate, 0.0) : 0; // "IRX" is a stock, "$IRX" the rate
}

// Their options trade as long as they do themselves. Answers a part of the day.
static double LeftOfSession(const LiveRow& underlying) {
    constexpr int kUsualClose = 16 * 60; // in New York
    const std::string symbol = GetSymbolWithoutPrefix(underlying.GetOpenedExpr());
    IMarketInfo* market = Globals().m_pQuillmod ? Globals().m_pQuillmod->GetMarketInfo() : nullptr;
    double time = pArkwellClient->GetServerETime().GetTimeOfDay() / double(ETime::kMinute);
    int close = 0;
    for (int session = 0; market && session < market->GetSessionCount(symbol.c_str()); ++session) {
        int32_t hour = 0, minute = 0, endHour = 0, endMinute = 0;
        market->GetSessionTimes(symbol.c_str(), session, hour, minute, endHour, endMinute, 0);
        close = std::max(close, endHour * 60 + endMinute);
    }
    if (close) {
        const int offset = market->GetExchangeOffsetAt(int32_t(Now()), market->GetTimeZoneName(symbol.c_str()));
        time = double((Now() + offset * 60) % kSecondsPerDay) / 60;
    }
    return std::max((close ? close : kUsualClose) - time, 0.0) / kMinutesPerDay;
}

// While its options don't trade they show the prices of their last session, and a stock that trades longer has moved on. So all belongs to
// that session's close then: yesterday's option prices say nothing about this morning's stock.
OptionMarket OptionChain::ReadMarket() const {
    OptionMarket market{
        .price = NewestPrice(m_underlying), .previous = PriceOf(m_underlying, Snap::PreviousClose), .rate = GetInterestRatePercent() / 100};
    const SnapshotSet* quote = m_underlying.GetSet();
    uint32_t isOpen = 1; // not every service tells it
    const bool tellsIt = quote && quote->GetDWord(Snap::IsOpen, &isOpen);
    if (tellsIt && !isOpen) market.day = DayOf(m_underlying, Snap::CurrentDay);
    if (!isOpen && SharesForShown(m_underlying) != 1) market.price = market.previous = 0; // the options' prices are still in old shares
    if (!market.day) market.day = DateCalc_Today();
    market.isOpen = tellsIt && isOpen;
    if (isOpen) {
        const double bid = PriceOf(m_underlying, Snap::Bid), ask = PriceOf(m_underlying, Snap::Ask);
        if (bid > 0 && ask > 0) market.price = (bid + ask) / 2;
        market.leftOfDay = LeftOfSession(m_underlying);
    }
    constexpr int kMonday = 1, kOverTheWeekend = 3;
    market.previousDay = market.day - (market.day % kDaysPerWeek == kMonday ? kOverTheWeekend : 1);
    market.volatility = m_volatility.MeanVolatility(market);
    return market;
}

void OptionChain::MarkAnalyticsDue() {
    for (int index = 0; index < m_rows.Count(); ++index)
        if (OptionRecord* row = At(index)) row->m_analyticsDue = true;
}

bool OptionChain::IsOnUnderlying(const OptionRecord& row) const {
    if (row.m_ofChain) return true;
    const std::string future = FutureOfOption(row.GetOpenedExpr());
    return future.empty() ? IsSameSymbol(row.Contract().root, m_underlying.GetOpenedExpr()) : future == m_future;
}

bool OptionChain::RunAnalytics(std::span<const int> first, std::chrono::microseconds budget) {
    const auto end = std::chrono::steady_clock::now() + budget;
    const OptionMarket market = ReadMarket();
    OptionMarket unknown = market; // of another stock's option
    unknown.price = 0;
    const int today = DateCalc_Today();
    const auto usesUpTheTime = [&](int index) {
        OptionRecord* row = At(index);
        if (!row || !row->m_analyticsDue || !row->HasQuote()) return false;
        row->UpdateAnalytics(IsOnUnderlying(*row) ? market : unknown, today);
        return std::chrono::steady_clock::now() >= end;
    };
    if (std::ranges::any_of(first, usesUpTheTime)) return false;
    for (int index = 0; index < m_rows.Count(); ++index)
        if (usesUpTheTime(index)) return false;
    return true;
}
