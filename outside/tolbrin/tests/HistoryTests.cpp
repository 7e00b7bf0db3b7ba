// Ticks, bars and days of the sample market through the library's functions alone.
#include "outside/tolbrin/tests/Client.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"

#include <algorithm>
#include <functional>
#include <map>
#include <random>

static constexpr int32_t kOpen = 1331130600; // 7 March 2012, 9:30 in New York
static constexpr int64_t kEvening = kOpen + 12 * 3600;
static constexpr int32_t kLast = 0x10000000, kMore = 0x20000000;

struct Tick {
    int32_t time = 0, size = 0;
    int32_t flags = 0;
    double price = 0;
    bool IsTrade() const { return flags & 1; }
};
struct Bar {
    int32_t start = 0, volume = 0;
    double open = 0, high = 0, low = 0, last = 0;
    bool operator==(const Bar&) const = default;
};

// The answer's next part. After a lost connection it is asked for again, as the data manager does.
static Received Part(Client& client, int kind, const std::function<void()>& ask) {
    for (;;) {
        Received message = client.Next();
        if (message.kind == kind || message.kind < 0) return message;
        if (message.kind == tolbrin::kConnected) ask();
    }
}

// All parts of a tick request.
static std::vector<Tick> Ticks(Client& client, const std::string& symbol, int32_t start, int32_t end, const char* options,
                               int* parts = nullptr) {
    std::vector<Tick> ticks;
    std::string wanted = options;
    uint32_t low = 0, high = 0;
    for (int id = 1;; ++id) {
        const auto ask = [&] { tolbrin::RequestTicks(client.handle, symbol.c_str(), start, end, wanted.c_str(), id, low, high); };
        ask();
        const Received part = Part(client, 82, ask);
        if (part.kind < 0 || part.Int(24) != id || part.Int(64)) {
            ADD_FAILURE() << symbol << ": kind " << part.kind << " id " << part.Int(24) << " status " << part.Int(64);
            return ticks;
        }
        for (int i = 0; i < part.Int(68); ++i) {
            const size_t at = 348 + size_t(i) * 96;
            ticks.push_back({part.Int(at), part.Int(at + 32), part.Int(at + 4), part.Double(at + 24)});
        }
        if (parts) ++*parts;
        if (!(part.Int(8) & kMore)) return ticks;
        low = uint32_t(part.Int(76));
        high = uint32_t(part.Int(80));
        end = part.Int(12) - 1;
        wanted.clear(); // the key stands for the options too
    }
}

// The parts of a bar request come by themselves.
static std::vector<Bar> Bars(Client& client, const std::string& symbol, int32_t start, int32_t end, int minutes, const char* options) {
    std::vector<Bar> bars;
    uint32_t low = 0, high = 0;
    const auto ask = [&] { tolbrin::RequestBars(client.handle, symbol.c_str(), start, end, minutes, options, 5, low, high); };
    ask();
    for (;;) {
        const Received part = Part(client, 83, ask);
        EXPECT_EQ(part.Int(24), 5);
        EXPECT_EQ(part.Int(64), 0) << symbol;
        std::vector<Bar> inPart;
        for (int i = 0; i < part.Int(68); ++i) {
            const size_t at = 348 + size_t(i) * 56;
            inPart.push_back(
                {part.Int(at), part.Int(at + 48), part.Double(at + 16), part.Double(at + 24), part.Double(at + 32), part.Double(at + 40)});
            EXPECT_GE(inPart.back().start, part.Int(12));
            EXPECT_LE(inPart.back().start, part.Int(16));
        }
        bars.insert(bars.end(), inPart.rbegin(), inPart.rend()); // a part tells the newest first
        if (part.kind < 0 || part.Int(8) & kLast) return bars;
        low = uint32_t(part.Int(76));
        high = uint32_t(part.Int(80));
    }
}

static Bar Sum(int32_t start, const std::vector<Tick>& ticks) { // newest first
    Bar bar{start};
    for (auto tick = ticks.rbegin(); tick != ticks.rend(); ++tick) {
        if (!tick->IsTrade()) continue;
        if (!bar.open) bar.open = bar.high = bar.low = tick->price;
        bar.high = std::max(bar.high, tick->price);
        bar.low = std::min(bar.low, tick->price);
        bar.last = tick->price;
        bar.volume += tick->size;
    }
    return bar;
}

// Somebody's server: it answers a kind of question with rows, parted by bars, and a status.
class OwnMarket {
public:
    using Answer = std::function<std::pair<std::string, int>(const std::string& question)>;

    OwnMarket(int clients, Answer answer) {
        EXPECT_TRUE(m_listener.Listen(0));
        place = Format("127.0.0.1:%d", m_listener.Port());
        m_server.Start([this, clients, answer = std::move(answer)] {
            for (int client = 0; client < clients; ++client) {
                CStreamSocket socket;
                if (!m_listener.Accept(socket, 10000)) return 1;
                Serve(socket, answer);
            }
            return 0;
        });
    }
    ~OwnMarket() { m_server.Join(); }

    std::string place;

private:
    static void Serve(CStreamSocket& socket, const Answer& answer) {
        std::string line;
        for (char c; socket.Receive(&c, 1) == 1;) {
            line += c;
            if (c != '\n') continue;
            const std::vector<std::string> fields = Split(Trim(line), '\t', false);
            const auto [rows, status] = answer(fields[1]);
            std::string text;
            if (!rows.empty())
                for (const std::string& row : Split(rows, '|', false)) text += fields[0] + '\t' + row + '\n';
            text += Format("%s\tEND\t%d\t0\t0\n", fields[0], status);
            std::ignore = socket.SendAll(text.data(), int(text.size()));
            line.clear();
        }
    }

    CStreamListener m_listener;
    CThread m_server;
};

// An own server may leave a price out, write words or what cannot be, or stop in the middle of a row. A first or last price that is rounded
// may lie outside the range.
TEST(History, DamagedRowsAreLeftOutAndNamed) {
    const std::map<std::string, std::string> rows = {
        {"INFO", "S\tXyz\t1\ta"},
        {"BARS", "1331131200\t4392\t4394\t4381\t4382\t48200\t47|1331130900\t4392\t4394\t\t4382\t48200\t47|"
                 "1331130840\t4392\t4394\t4381\t4382\t-100\t47|1331130780\t4392\t4380\t4381\t4382\t48200\t47|"
                 "1331130720\t-4392\t4394\t4381\t4382\t48200\t47|1331130660\t4392\t4394\t4381\t438\t48200\t47|"
                 "1331130600\t4396\t4395\t4380\t4392\t\t"},
        {"DAYS", "99120307\t4331\t4441\t4328\t4375\t100\t\t9|\t4331\t4441\t4328\t4375\t100\t\t9|20120230\t4331\t4441\t4328\t4375\t100\t\t9|"
                 "20120306\t4331\t44.41\t4328\t4375\t100\t\t9|20120306\t4331\t4441\t4328\t4375\t-100\t\t9|"
                 "20120307\t4331\t4441\t4328\t4375\t100\t\t9"},
        {"TICKS", "T\t1331130606\t4333\t200\tN\t900\t3\t|Q\t1331130605\t4332|T\tsoon\t4331\t700|T\t1331130604\t4333\t-200\tN|"
                  "Q\t1331130600\t\t4334\t\t5\tN\tN"}};
    OwnMarket market(2, [&](const std::string& question) {
        const auto known = rows.find(question);
        return std::pair(known == rows.end() ? "" : known->second, 0);
    });
    {
        Client past(tolbrin::kTicks, market.place);
        testing::internal::CaptureStderr();
        EXPECT_EQ(Bars(past, "XYZ", kOpen, kOpen + 900, 5, ""),
                  (std::vector<Bar>{{kOpen, 0, 4396, 4395, 4380, 4392}, {kOpen + 600, 48200, 4392, 4394, 4381, 4382}}));
        EXPECT_THAT(testing::internal::GetCapturedStderr(),
                    testing::HasSubstr("XYZ's history has damaged rows. Left out: 5. The first: 1331130900 4392 4394  4382 48200 47\n"));
        const std::vector<Tick> ticks = Ticks(past, "XYZ", kOpen, kOpen + 900, "");
        ASSERT_EQ(ticks.size(), 2u);
        EXPECT_EQ(ticks[0].price, 4333);
        EXPECT_FALSE(ticks[1].IsTrade());
    }
    {
        Client days(tolbrin::kHistory, market.place);
        EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 3, 20120307, 0, 0, 0, "", 9), 0);
        const Received answer = days.NextOf(77);
        EXPECT_EQ(answer.Int(4), 1);
        EXPECT_EQ(answer.Int(176), 20120307);
    }
}

TEST(History, AMarketThatFailsForAMomentIsAskedAgain) {
    std::map<std::string, int> asked;
    OwnMarket market(2, [&](const std::string& question) -> std::pair<std::string, int> {
        const int count = ++asked[question];
        if ((question == "BARS" && (count == 2 || count == 3)) || (question == "DAYS" && count == 1)) return {"", -1};
        if (question == "INFO") return {"S\tXyz\t1\ta", 0};
        return {(question == "BARS" ? "1331130600" : "20120307") + std::string("\t4392\t4394\t4381\t4382\t48200\t47"), 0};
    });
    {
        Client past(tolbrin::kTicks, market.place);
        for (int i = 0; i < 2; ++i) EXPECT_EQ(Bars(past, "XYZ", kOpen, kOpen + 900, 5, "").size(), 1u);
    }
    Client days(tolbrin::kHistory, market.place);
    EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 3, 20120307, 0, 0, 0, "", 9), 0);
    const Received answer = days.NextOf(77);
    EXPECT_EQ(answer.Int(0), 0);
    EXPECT_EQ(answer.Int(4), 1);
}

TEST(Depth, AMarketThatFailsForAMomentIsAskedAgain) {
    int questions = 0;
    OwnMarket market(1, [&](const std::string& question) -> std::pair<std::string, int> {
        if (question != "PING" && ++questions <= 2) return {"", -1};
        if (question == "INFO") return {"S\tXyz\t1\ta", 0};
        return {question == "BOOK" ? "full\t0\tB\tA\tQRTQ\t4392\t100\t1331130600\t1\t1" : "", questions <= 2 ? -1 : 0};
    });
    Client depth(tolbrin::kDepth, market.place);
    ASSERT_EQ(tolbrin::OpenBook(depth.handle, tolbrin::Book::TotalView, "XYZ", 0), 0);
    EXPECT_EQ(depth.NextOf(64).text, "XYZ");
}

TEST(History, TheSampleDay) {
    MarketProcess market(kEvening);
    Client ticks(tolbrin::kTicks), days(tolbrin::kHistory);

    tolbrin::RequestTicks(ticks.handle, "$TSDAYS", 0, 0, "SEGMENT=T", 0);
    EXPECT_EQ(ticks.NextOf(6).Text(44), "TSCAPS=17");

    const auto first = Ticks(ticks, "XYZ", kOpen, kOpen + 6, "TRADESONLY=T ");
    ASSERT_EQ(first.size(), 3u);
    EXPECT_NEAR(first[2].price, 43.31, 1e-9);
    EXPECT_EQ(first[2].size, 12000);
    EXPECT_NEAR(first[1].price, 43.33, 1e-9);
    EXPECT_EQ(first[0].time, kOpen + 6);

    const auto bars = Bars(ticks, "XYZ", kOpen, kOpen + 23399, 5, "FILTER=F");
    ASSERT_EQ(bars.size(), 78u);
    const Bar& half = bars[12];
    EXPECT_NEAR(half.open, 43.92, 1e-9);
    EXPECT_NEAR(half.high, 43.94, 1e-9);
    EXPECT_NEAR(half.low, 43.81, 1e-9);
    EXPECT_NEAR(half.last, 43.82, 1e-9);
    EXPECT_EQ(half.volume, 48200);

    EXPECT_EQ(tolbrin::RequestHistoryCount(days.handle, "XYZ", 3, 20120307, 0, 0, 0, "", 9), 0);
    const Received answer = days.NextOf(77);
    ASSERT_EQ(answer.Int(4), 3);
    EXPECT_EQ(answer.Int(164), 1);
    EXPECT_EQ(answer.Int(172), 9);
    EXPECT_EQ(answer.Text(8), "XYZ");
    const size_t last = 176 + 2 * 116;
    EXPECT_EQ(answer.Int(last), 20120307);
    EXPECT_NEAR(answer.Double(last + 8), 43.31, 1e-9);
    EXPECT_NEAR(answer.Double(last + 16), 44.41, 1e-9);
    EXPECT_NEAR(answer.Double(last + 24), 43.28, 1e-9);
    EXPECT_NEAR(answer.Double(last + 32), 43.75, 1e-9);
    EXPECT_EQ(answer.Double(last + 40), 4150300);

    // Decades of days come in one piece, the oldest first.
    tolbrin::RequestHistoryDates(days.handle, "IBM", 19900101, 20120307, 0, 0, 0, "", 10);
    const Received all = days.NextOf(77);
    EXPECT_GT(all.Int(4), 5000);
    EXPECT_LT(all.Int(176), 19900110);
}

TEST(History, WhatCannotBeHad) {
    MarketProcess market(kEvening);
    Client ticks(tolbrin::kTicks), days(tolbrin::kHistory);
    tolbrin::RequestHistoryCount(days.handle, "ZZTOP", 3, 0, 0, 0, 0, "", 11);
    EXPECT_EQ(days.NextOf(77).Int(0), -12);
    tolbrin::RequestTicks(ticks.handle, "ZZTOP", 0, kOpen, "", 12);
    EXPECT_EQ(ticks.NextOf(82).Int(64), -14);
    tolbrin::RequestBars(ticks.handle, "ZZTOP", 0, kOpen, 5, "", 13);
    EXPECT_EQ(ticks.NextOf(83).Int(64), -14);
    EXPECT_EQ(tolbrin::RequestTicks(ticks.handle, "XYZ\n9\tTICKS", 0, kOpen, "", 14), tolbrin::kRefused);
    EXPECT_EQ(tolbrin::RequestTicks(days.handle, "XYZ", 0, kOpen, "", 15), tolbrin::kNoSuchHandle);

    EXPECT_TRUE(WritePrivateProfileString("test", "fail", "XYZ,-17", "tolbrin.ini"));
    Client failing(tolbrin::kTicks);
    tolbrin::RequestTicks(failing.handle, "XYZ", 0, kOpen, "", 16);
    EXPECT_EQ(failing.NextOf(82).Int(64), -17);
    DeletePrivateProfileKey("test", "fail", "tolbrin.ini");
}

TEST(History, EveryBarIsTheSumOfItsTicks) {
    MarketProcess market(kEvening);
    std::mt19937 random(11);
    const char* const symbols[] = {"XYZ", "IBM", "MSFT", "SPL", "ABCD", "QQQQ", "XYZ=N", "EUR-FX", "CXA"};
    // Once as usual, once in parts of seven rows.
    for (const char* part : {"0", "7"}) {
        EXPECT_TRUE(WritePrivateProfileString("test", "part", part, "tolbrin.ini"));
        Client client(tolbrin::kTicks);
        int parts = 0;
        for (int i = 0; i < (part[0] == '0' ? 150 : 20); ++i) {
            const std::string symbol = symbols[random() % std::size(symbols)];
            const int minutes = int(random() % 12) + 1;
            const int32_t from = kOpen - int32_t(random() % 300) * 86400 + int32_t(random() % 20000), to = from + 1800;
            const auto bars = Bars(client, symbol, from, to, minutes, "");
            for (const Bar& bar : bars) {
                if (random() % 4) continue;
                const Bar sum = Sum(bar.start, Ticks(client, symbol, bar.start, bar.start + 60 * minutes - 1, "TRADESONLY=T ", &parts));
                EXPECT_EQ(bar, sum) << symbol << " at " << bar.start << ", " << minutes << " minutes";
            }
        }
        EXPECT_GT(parts, 30);
    }
    DeletePrivateProfileKey("test", "part", "tolbrin.ini");
}

// With answers that come late and a connection that breaks again and again, the same ticks and bars arrive.
TEST(History, NothingIsLostWhenTheConnectionBreaks) {
    MarketProcess market(kEvening);
    Client steady(tolbrin::kTicks);
    const auto bars = Bars(steady, "XYZ", kOpen, kOpen + 3600, 5, "");
    const auto ticks = Ticks(steady, "XYZ", kOpen, kOpen + 300, "");
    const std::pair<const char*, const char*> settings[] = {{"part", "5"}, {"drop", "4"}, {"delay", "20"}};
    for (const auto& [key, value] : settings) EXPECT_TRUE(WritePrivateProfileString("test", key, value, "tolbrin.ini"));
    Client shaken(tolbrin::kTicks);
    EXPECT_EQ(Bars(shaken, "XYZ", kOpen, kOpen + 3600, 5, ""), bars);
    EXPECT_EQ(Ticks(shaken, "XYZ", kOpen, kOpen + 60, "").size(),
              size_t(std::count_if(ticks.begin(), ticks.end(), [](const Tick& t) { return t.time <= kOpen + 60; })));
    for (const auto& [key, value] : settings) DeletePrivateProfileKey("test", key, "tolbrin.ini");
}

TEST(History, ManyBarsComeInTheOrderOfTime) {
    MarketProcess market(kEvening);
    Client client(tolbrin::kTicks);
    const auto bars = Bars(client, "XYZ", kOpen - 14 * 86400, kOpen + 23400, 1, "");
    EXPECT_GT(bars.size(), 3000u);
    EXPECT_TRUE(std::is_sorted(bars.begin(), bars.end(), [](const Bar& a, const Bar& b) { return a.start < b.start; }));
    EXPECT_EQ(Bars(client, "XYZ", 0, kOpen + 23400, 1, "NBARS=50").size(), 50u);
}
