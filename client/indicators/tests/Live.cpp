// Indicators on the sample market, with nothing set up.
#include "client/indicators/tests/PlainFormulas.h"
#include "client/refdata/MarketTime.h"
#include "tests/support/LiveHost.h"
#include "tests/support/MarketRows.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

namespace {

struct Sink : ITRecSetSink {
    int changes = 0;
    void OnChange(TRecordSet*, int code, int32_t, int32_t) override { changes += code == 1; }
};

std::vector<double> Window(const TRecordSet& set, const char* field) {
    int32_t first = 0, last = 0;
    std::vector<double> values(set.GetRecRange(&first, &last));
    set.ReadColumn(first, set.GetFieldIx(field), values);
    return values;
}

} // namespace

TEST(Live, LinesReachBothEdgesAndEqualAFreshRequestAfterTrades) {
    if (RunsInOwnProcess()) return;
    LiveHost host(20);
    ASSERT_TRUE(host.Connect());
    constexpr struct {
        const char *request, *field;
    } kCases[] = {{"MA(RSI(XYZ,14),RSI,200,0),D", "MA"},
                  {"BB(XYZ - IBM,Close,200,2),5", "Upper"},
                  {"PVT(XYZ,W,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,),1", "R40"},
                  {"VWAP(XYZ),1", "Close"},
                  {"FTC(XYZ,100,0,50),D", "Upper100"},
                  {"JMA(XYZ,Close,7,0,0),5", "MA"},
                  {"MA(XYZ,Price,10,0),T", "MA"}};
    for (const auto& [request, field] : kCases) {
        SCOPED_TRACE(request);
        TRecordSet* live = host.CreateRecordSet(request);
        ASSERT_TRUE(live);
        Sink sink;
        live->SetSink(&sink);
        live->Init(300, 0);
        const char* name = field;
        EXPECT_TRUE(PumpFor(20000, [&] { // the newest bar may still wait for its first trade
            return !live->IsRequestPending()
                   && std::ranges::count_if(Window(*live, name), [](double value) { return value == value; }) >= 299;
        }));
        sink.changes = 0;
        EXPECT_TRUE(PumpFor(20000, [&] { return sink.changes >= 3; }));

        TRecordSet* fresh = pArkwellClient->CreateTRecordSet(request);
        fresh->SetAutoUpdate(TRecordSet::WholeSeries);
        int32_t first = 0, last = 0;
        live->GetRecRange(&first, &last);
        fresh->OnSize(first + live->GetOffset(), last + live->GetOffset());
        for (int32_t record = first; record <= last; ++record) {
            double a = 0, b = 0;
            ASSERT_EQ(live->GetRecDouble(record, live->GetFieldIx(field), &a),
                      fresh->GetRecDouble(record + live->GetOffset(), fresh->GetFieldIx(field), &b));
            ASSERT_NEAR(a, b, 1e-9 * std::max(std::abs(a), 1.0));
        }
        pArkwellClient->DeleteTRecordSet(fresh);
        pArkwellClient->DeleteTRecordSet(live);
    }
    host.Close();
}

TEST(Live, PivotsFollowFromTheLastDailyBarAtEveryInterval) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    const auto open = [&](const std::string& request, const char* field) { // its last two values are there
        TRecordSet* set = host.CreateRecordSet(request.c_str());
        if (set) set->Init(20, 0);
        const auto has = [](double value) { return value == value; };
        EXPECT_TRUE(set
                    && PumpFor(20000,
                               [&] {
                                   const std::vector<double> values = Window(*set, field);
                                   return !set->IsRequestPending() && values.size() > 1 && has(values.back()) && has(values.end()[-2]);
                               }))
            << request;
        return set;
    };
    for (const std::string symbol : {"XYZ", "ABC-TSE", "EUR A0-FX", "NGT M2"}) { // the last two trade at midnight
        TRecordSet* days = open(symbol + ",D", "Close");
        ASSERT_TRUE(days);
        const auto yesterday = [&](const char* field) { return Window(*days, field).end()[-2]; };
        const double high = yesterday("High"), low = yesterday("Low"), close = yesterday("Close");
        for (const char* interval : {"5", "15", "60", "30:255"}) {
            if (symbol == "ABC-TSE" && std::string_view(interval).ends_with("255")) continue; // its next day has begun, without trades
            SCOPED_TRACE(symbol + "," + interval);
            TRecordSet* pivots = open("PVT(" + symbol + ",D,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,)," + interval, "Pivot");
            ASSERT_TRUE(pivots);
            EXPECT_DOUBLE_EQ(Window(*pivots, "YestHigh").back(), high);
            EXPECT_DOUBLE_EQ(Window(*pivots, "YestLow").back(), low);
            EXPECT_DOUBLE_EQ(Window(*pivots, "YestClose").back(), close);
            EXPECT_DOUBLE_EQ(Window(*pivots, "Pivot").back(), (high + low + close) / 3);
            pArkwellClient->DeleteTRecordSet(pivots);
        }
        pArkwellClient->DeleteTRecordSet(days);
    }
    host.Close();
}

// A day of the market's own bars, and formulas that share nothing with the library.
TEST(Live, AveragePriceAndSarFollowFromTheMarketsOwnDays) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    enum Column { kStart, kOpen, kHigh, kLow, kClose, kVolume };
    const auto ask = [&](const std::string& symbol, int minutes, int64_t start, int64_t end, const char* options = "") {
        auto rows = MarketRows(host.market, Format("BARS\t%s\t%d\t%d\t%d\t%s", symbol, minutes, int(start), int(end), options));
        std::ranges::reverse(rows);
        return rows;
    };
    const struct {
        const char* symbol;
        double unit;
    } kCases[] = {{"XYZ", 0.01}, {"ABC-TSE", 0.01}, {"EUR A0-FX", 0.0001}, {"NGT M2", 0.01}};
    for (const auto& [symbol, unit] : kCases) {
        const auto days = ask(symbol, 1440, 0, INT32_MAX, "NBARS=2");
        ASSERT_EQ(days.size(), 2u) << symbol;
        const int64_t yesterday = ParseInt64(days[0][kStart]), today = ParseInt64(days[1][kStart]);
        for (const int minutes : {5, 15, 60}) {
            SCOPED_TRACE(Format("%s,%d", symbol, minutes));
            constexpr int kWarmUp = 1500; // bars, nights and weekends included, in which any two stops meet
            const auto rows = ask(symbol, minutes, yesterday - kWarmUp * minutes * 60, today - 1);
            plain::Bars bars;
            for (const auto& row : rows) {
                const auto price = [&](Column column) { return ParseDouble(row[column]) * unit; };
                bars.high.push_back(price(kHigh));
                bars.low.push_back(price(kLow));
                bars.close.push_back(price(kClose));
            }
            const plain::Series sar = plain::Sar(bars, 0.02, 0.02, 0.2, 2, false, false, 0.01).at("PSAR");

            const auto open = [&](const char* call, const char* field) {
                TRecordSet* set = host.CreateRecordSet(Format(call, symbol, minutes).c_str());
                if (set) set->Init(int(2 * rows.size()), 0);
                EXPECT_TRUE(set && PumpFor(20000, [&] {
                                return !set->IsRequestPending() && std::ranges::count_if(Window(*set, field), [](double value) {
                                                                       return value == value;
                                                                   }) > int(rows.size());
                            }));
                return set;
            };
            TRecordSet *averages = open("VWAP(%s),%d", "Close"), *stops = open("PSAR(%s,Close,0.02,0.02,0.2,2,0,0,0.01),%d", "PSAR");
            ASSERT_TRUE(averages && stops);
            double money = 0, shares = 0;
            for (size_t i = 0; i < rows.size(); ++i) {
                const int64_t start = ParseInt64(rows[i][kStart]);
                if (start < yesterday) continue;
                const double volume = ParseDouble(rows[i][kVolume]);
                money += (bars.high[i] + bars.low[i] + bars.close[i]) / 3 * volume;
                shares += volume;
                const auto valueOf = [&](const TRecordSet& set, const char* field) {
                    double value = 0;
                    EXPECT_TRUE(
                        set.GetRecDouble(set.GetIndex(UtcToMarket(int32_t(start)).GetValue(), nullptr), set.GetFieldIx(field), &value));
                    return value;
                };
                ASSERT_NEAR(valueOf(*averages, "Close"), money / shares, 1e-6) << rows[i][kStart];
                ASSERT_NEAR(valueOf(*stops, "PSAR"), sar[i], 1e-6) << rows[i][kStart];
            }
            EXPECT_GT(shares, 0);
            for (TRecordSet* set : {averages, stops}) pArkwellClient->DeleteTRecordSet(set);
        }
    }
    host.Close();
}
