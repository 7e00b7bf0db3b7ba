#include "quillmod/plugins/tests/MarketHost.h"

#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/SampleSuite.h"

void PrintTo(const Row& row, std::ostream* out) {
    *out << row.start << ": " << row.open << " " << row.high << " " << row.low << " " << row.last << " volume " << row.volume;
}

int64_t Exact(double price) { return std::llround(price * 10000); }

std::string Difference(const Rows& got, const Rows& wanted) {
    const auto [own, other] = std::ranges::mismatch(got, wanted);
    if (own == got.end() && other == wanted.end()) return "";
    return "row " + std::to_string(own - got.begin()) + " of " + std::to_string(got.size()) + " is "
           + (own == got.end() ? "missing" : testing::PrintToString(*own)) + ", the market has "
           + (other == wanted.end() ? "none" : testing::PrintToString(*other));
}

void Follower::Hear(const std::string& event) {
    events.push_back(event);
    if (then) then();
}

Bars::Bars(Quillmod& manager, const std::string& symbol, int interval, const Wishes& wishes) : manager(manager) {
    IBarSubscriptionOptions* const options = manager.CreateBarSubscriptionOptions();
    if (wishes) wishes(*options);
    set = manager.SubscribeBars(symbol.c_str(), IBar::EINTERVAL(interval), this, options);
    manager.DestroyBarSubscriptionOptions(options);
}

void Bars::Leave() {
    if (set) manager.UnsubscribeBars(std::exchange(set, nullptr), this);
}

Rows Bars::Read() const {
    Rows rows;
    for (int i = 0; i < set->GetCount(); ++i) {
        const IBar& bar = *set->GetBar(i);
        rows.push_back(
            {bar.GetStartTime(), Exact(bar.GetOpen()), Exact(bar.GetHigh()), Exact(bar.GetLow()), Exact(bar.GetLast()), bar.GetVolume()});
    }
    return rows;
}

Bars::Wishes Count(int count) {
    return [=](IBarSubscriptionOptions& options) { options.SetBarCount(count); };
}

Bars::Wishes Until(int32_t end, int count) {
    return [=](IBarSubscriptionOptions& options) { options.SetBarCount(count).SetEndTime(end).SetRealTime(0); };
}

Ticks::Ticks(Quillmod& manager, const std::string& symbol, const Wishes& wishes) : manager(manager) {
    ITicSubscriptionOptions* const options = manager.CreateTicSubscriptionOptions();
    if (wishes) wishes(*options);
    set = manager.SubscribeTics(symbol.c_str(), this, options);
    manager.DestroyTicSubscriptionOptions(options);
}

void Ticks::Leave() {
    if (set) manager.UnsubscribeTics(std::exchange(set, nullptr), this);
}

static Row RowOfTick(int64_t time, int64_t price, int64_t size) { return {time, price, price, price, price, size}; }

Rows Ticks::Read() const {
    Rows rows;
    for (int i = 0; i < set->GetCount(); ++i) {
        const ITic& tick = *set->GetTic(i);
        rows.push_back(RowOfTick(tick.GetTime(), Exact(tick.GetPrice()), tick.IsTrade() ? tick.GetTradeSize() : tick.GetBidSize()));
    }
    return rows;
}

Watch::Watch(Quillmod& manager, const std::string& symbol, bool snapshot) : manager(manager) {
    quote = snapshot ? manager.SnapQuote(symbol.c_str(), this, 1) : manager.SubscribeQuote(symbol.c_str(), this, 1);
}

void Watch::Leave() {
    if (quote) manager.UnsubscribeQuote(std::exchange(quote, nullptr), this);
}

std::string Watch::Text(IQuote::EFIELD field) const {
    char text[64] = {};
    return quote->GetString(field, text, sizeof text) ? text : "";
}

int64_t Watch::Price(IQuote::EFIELD field) const {
    double price = 0;
    quote->GetDouble(field, price);
    return Exact(price);
}

void MarketHost::StartMarket(int32_t time, int speed) {
    m_daskel.reset();
    m_market.emplace(time, speed);
    if (m_throughDaskel) m_daskel.emplace();
}

void MarketHost::Start(int32_t time, int speed, std::initializer_list<int> settings) {
    InstallSampleSuite();
    StartMarket(time, speed);
    ASSERT_TRUE(Quillmod::Init("plugins", 666, "", 20050315, m_startFlags));
    m_manager = Quillmod::CreateInstance("");
    m_manager->SetIntSetting(kSettingFeedMask, kFeedQuotes | kFeedTicks | kFeedSecondTicks | kFeedHistory);
    for (const int setting : settings) m_manager->SetIntSetting(setting, 1);
    m_manager->SetStringSetting(kTextQuoteServer, m_throughDaskel ? DaskelProcess::kServer : kDataServerPattern);
    m_manager->SetStringSetting(kTextRollPreferences, (ProgramFolder() + "sample").c_str());
    StartManager();
    m_manager->Lock();
}

MarketHost::~MarketHost() {
    if (!m_manager) return;
    m_manager->Stop();
    m_manager->Unlock();
    Quillmod::DestroyInstance(m_manager);
    Quillmod::Shutdown();
}

bool MarketHost::Wait(int ms, const std::function<bool()>& state) const {
    bool reached = false;
    m_manager->Unlock();
    PumpFor(DWORD(ms), [&] {
        m_manager->Lock();
        reached = state();
        if (!reached) m_manager->Unlock();
        return reached;
    });
    if (!reached) m_manager->Lock();
    return reached;
}

bool MarketHost::Hears(const Follower& series, const char* event, int more) const {
    const int wanted = series.Heard(event) + more;
    return WaitUntil([&] { return series.Heard(event) >= wanted; });
}

void MarketHost::ExpectSoonNoFault(const std::function<std::string()>& fault) const {
    constexpr int kMostLooks = 100;
    std::string found = fault();
    for (int i = 0; i < kMostLooks && !found.empty(); ++i) {
        Wait(200, [] { return false; });
        found = fault();
    }
    EXPECT_EQ(found, "");
}

Rows MarketHost::MarketBars(const std::string& symbol, int interval, int64_t from, int64_t to, int64_t now) const {
    const Listing listing = Find(symbol);
    const History history(listing, now);
    HistoryOptions options = HistoryOptions::Parse("FORMT=T OPENTIME=86400");
    options.limit = 1000000;
    const auto bars =
        interval > 0 ? history.Bars(interval, from, to, options) : history.Days(Period::Day, int(from / kDay), int(to / kDay), options);
    const int64_t unit = Exact(listing.Unit());
    Rows rows;
    for (const Bar& bar : bars.rows) {
        const int64_t start = interval > 0 ? bar.start : int64_t(DayOfNumber(int(bar.start))) * kDay;
        rows.push_back({start, bar.open * unit, bar.high * unit, bar.low * unit, bar.last * unit, bar.volume});
    }
    std::ranges::sort(rows, {}, &Row::start);
    return rows;
}

Rows MarketHost::MarketTicks(const std::string& symbol, int64_t from, int64_t to, const char* words) const {
    const Listing listing = Find(symbol);
    HistoryOptions options = HistoryOptions::Parse(words);
    options.limit = 1000000;
    const int64_t unit = Exact(listing.Unit());
    Rows rows;
    for (const Tick& tick : History(listing, to).Ticks(from, to, options).rows)
        rows.push_back(tick.isTrade ? RowOfTick(tick.Time(), tick.trade.price * unit, tick.trade.size)
                                    : RowOfTick(tick.Time(), tick.quote.bid * unit, tick.quote.bidSize));
    std::ranges::reverse(rows);
    return rows;
}
