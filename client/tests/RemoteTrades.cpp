// Live trades of a remote server, in every form in which they travel, on their way into charts and books.
#include "client/include/LevelIISet.h"
#include "client/include/SnapshotSet.h"
#include "client/include/TRecordSet.h"
#include "client/operators/OperatorMgr.h"
#include "client/operators/quotes/ESummary.h"
#include "client/refdata/Symbology.h"
#include "client/tests/RemoteHost.h"
#include "client/transport/ESummaryArray.h"
#include "client/transport/RTOpTrade.h"
#include "tests/support/TradeSender.h"

#include <numeric>
#include <random>

namespace {

constexpr ServerKey kKey = 4711;

struct RemoteTrades : RemoteHost {
    std::string internal;
    std::atomic<ServerKey> key{kKey}; // that the server gives the symbol
    std::atomic<bool> answersLookups{true};

    void SetUp() override {
        RemoteHost::SetUp();
        Symbology::UserSymbolToInternalSymbol("NYSE:XYZ", internal);
        globals.m_bEnableAllSessionTics = 1;    // also when the market is closed
        globals.m_nTsIncrementalIterations = 1; // days without a trade end the search for older ones
        server.onMessage = [this](std::span<const uint8_t> body) { Answer(body); };
        Connect();
        ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    }
    void Answer(std::span<const uint8_t> body) { // knows the symbol; it has no history
        SymbolInfoRequest lookup;
        EdbRequest history;
        DepthRequest book;
        if (body[0] == KWOMSG_SYMBOLINFO && lookup.Read(body)) {
            if (!answersLookups) return;
            SymbolInfoAnswer answer;
            answer.type = KWOMSG_SYMBOLINFO;
            answer.found = 1;
            answer.key = key;
            answer.requested = lookup.symbol;
            answer.official = "=" + internal;
            answer.sessions = "18010101{62[9:30,16:00,1]}\n";
            server.Send(answer);
        } else if (body[0] == KWOMSG_EDBDATA && history.Read(body)) {
            EdbAnswer answer;
            answer.type = KWOMSG_EDBDATA;
            answer.yDelayed = history.yDelayed;
            answer.wSeq = EdbAnswer::kLast;
            answer.pOperator = history.pOperator;
            answer.eaServerSym = key;
            server.Send(answer);
        } else if (body[0] == KWOMSG_LEVELII_INFO && book.Read(body)) {
            DepthAnswer answer;
            answer.type = KWOMSG_LEVELII_INFO;
            answer.pOperator = book.pOperator;
            answer.key = key;
            for (const uint8_t part : {0, 0xFF}) {
                answer.part = part;
                server.Send(answer);
            }
        }
    }
    std::unique_ptr<TRecordSet> Open(const char* request) {
        std::unique_ptr<TRecordSet> set;
        PumpFor(kPatience, [&] {
            set.reset(session.GetOperatorMgr().CreateTRecordSet(request, TRecordSet::Slides));
            return set != nullptr;
        });
        EXPECT_TRUE(set) << request;
        if (!set) return nullptr;
        set->Init(100000, 0);
        EXPECT_TRUE(PumpFor(kPatience, [&] { return !set->IsRequestPending(); }));
        return set;
    }
    ETrade Trade(int price, int seconds = 0) {
        ETrade trade;
        trade.SetETime(session.GetServerETime() + ETime(uint32_t(seconds / 2)));
        trade.wFlags = kTradeLast | kTradeVolume;
        trade.yPriceType = 12;
        trade.lPrice = price;
        trade.dwSize = 100;
        return trade;
    }
    static std::vector<uint8_t> Packet(uint8_t type, std::vector<uint8_t> body) {
        body.insert(body.begin(), type);
        return body;
    }
    static std::vector<int> Prices(const TRecordSet& set) {
        std::vector<int> prices;
        int32_t first = 0, last = 0;
        if (set.GetRecRange(&first, &last))
            for (ETrade trade; first <= last; ++first)
                if (set.GetRecTrade(first, &trade)) prices.push_back(trade.lPrice);
        return prices;
    }
};

TEST_F(RemoteTrades, ReachTheirChartsInEveryForm) {
    constexpr struct {
        const char* request;
        bool delayed;
        uint8_t begin, update;
    } kCases[] = {
        {"XYZ,T", false, KWOMSG_BASALEC_RT_INIT, KWOMSG_BASALEC_RT_UPDATE},
        {"XYZ{D},T", true, KWOMSG_BASALEC_DELAY_INIT, KWOMSG_BASALEC_DELAY_UPDATE},
    };
    std::vector<std::unique_ptr<TRecordSet>> sets;
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.request);
        sets.push_back(Open(test.request));
        ASSERT_TRUE(sets.back());
        TradeMsg plain;
        plain.trade = Trade(1);
        ETradeMsg2 packed;
        packed.trade = Trade(2);
        plain.m_bDelayed = packed.m_bDelayed = test.delayed;
        plain.key = packed.key = kKey;
        server.Send(plain);
        server.Send(packed);
        server.SendBytes({test.update, 99, 99});    // a stream that nobody opened
        server.SendBytes({KWOMSG_BASALE, 1, 2, 3}); // cut off
        TradeSender stream(test.delayed, kKey, Trade(3));
        server.SendBytes(Packet(test.begin, stream.Begin()));
        for (int price = 4; price < 10; ++price) server.SendBytes(Packet(test.update, stream.Next(Trade(price))));
        const std::vector<int> all = {1, 2, 3, 4, 5, 6, 7, 8, 9};
        EXPECT_TRUE(PumpFor(kPatience, [&] { return Prices(*sets.back()) == all; })) << Prices(*sets.back()).size();
        EXPECT_EQ(Prices(*sets.front()), all); // each on its own list

        const int asked = server.Count(KWOMSG_EDBDATA);
        const uint32_t from = Trade(0).GetETime().GetValue();
        FixMsg fix;
        fix.delayed = test.delayed;
        fix.key = kKey;
        fix.data = {reinterpret_cast<const uint8_t*>(&from), sizeof from};
        server.Send(fix);
        EXPECT_TRUE(PumpFor(kPatience, [&] { return server.Count(KWOMSG_EDBDATA) > asked; })) << "corrected trades are not read again";
    }
}

TEST_F(RemoteTrades, MoveTheRowsOfABook) {
    const std::unique_ptr<LevelIISet> set(session.GetOperatorMgr().CreateLevelIISet("XYZ"));
    ASSERT_TRUE(set);
    set->Init();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return server.Count(KWOMSG_LEVELII_INFO) > 0 && !set->IsRequestPending(); }));
    ETrade bid = Trade(1000);
    bid.wFlags = kTradeBid | kTradeBest;
    bid.dwCoExg = 1;
    TradeSender stream(5, kKey, bid);
    server.SendBytes(Packet(KWOMSG_LEVELI__INIT, stream.Begin()));
    bid.dwCoExg = 2;
    server.SendBytes(Packet(KWOMSG_LEVELII_UPDATE, stream.Next(bid)));
    EXPECT_TRUE(PumpFor(kPatience, [&] { return set->GetNBids() == 2; })) << set->GetNBids();
}

TEST_F(RemoteTrades, KeepToTheirSymbolWhenTheNextServerNumbersThemAnew) {
    session.Hurry();
    const std::unique_ptr<TRecordSet> set = Open("XYZ,T");
    const std::unique_ptr<LevelIISet> book(session.GetOperatorMgr().CreateLevelIISet("XYZ"));
    ASSERT_TRUE(set && book);
    book->Init();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return server.Count(KWOMSG_LEVELII_INFO) > 0 && !book->IsRequestPending(); }));
    const int asked = server.Count(KWOMSG_EDBDATA), askedBooks = server.Count(KWOMSG_LEVELII_INFO);
    key = kKey + 1;
    server.Drop();
    ASSERT_TRUE(Notice(kArkwellLost, 0));
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    const auto isAsked = [&] { return server.Count(KWOMSG_EDBDATA) > asked && server.Count(KWOMSG_LEVELII_INFO) > askedBooks; };
    ASSERT_TRUE(PumpFor(kPatience, [&] { return isAsked() && !set->IsRequestPending() && !book->IsRequestPending(); }));
    for (const int price : {1, 2}) { // the first is another symbol's
        TradeMsg message;
        message.trade = Trade(price);
        message.key = kKey + ServerKey(price) - 1;
        server.Send(message);
        message.trade.wFlags = kTradeBid | kTradeBest;
        server.SendBytes(Packet(KWOMSG_LEVELI__INIT, TradeSender(5, message.key, message.trade).Begin()));
    }
    EXPECT_TRUE(PumpFor(kPatience, [&] { return Prices(*set) == std::vector{2} && book->GetNBids() == 1; })) << Prices(*set).size();
    uint32_t price = 0;
    EXPECT_TRUE(book->GetBidRecDWord(0, 1, &price));
    EXPECT_EQ(price, 2u);
}

// More than the ring holds, while the window is busy with something else.
TEST_F(RemoteTrades, KeepTheirOrderInABurst) {
    constexpr int kCount = 50000;
    const std::unique_ptr<TRecordSet> set = Open("XYZ,T");
    ASSERT_TRUE(set);
    CThread sender;
    const ETrade first = Trade(1);
    sender.Start([&] {
        TradeSender stream(1, kKey, first);
        server.SendBytes(Packet(KWOMSG_BASALEC_RT_INIT, stream.Begin()));
        for (ETrade trade = first; trade.lPrice < kCount;) {
            ++trade.lPrice;
            server.SendBytes(Packet(KWOMSG_BASALEC_RT_UPDATE, stream.Next(trade)));
        }
        return 0;
    });
    EXPECT_TRUE(WaitIdly([&] { return session.IsRingFull(); }));
    const auto isThere = [&] {
        int32_t begin = 0, end = 0;
        ETrade newest;
        return set->GetRecRange(&begin, &end) && set->GetRecTrade(end, &newest) && newest.lPrice == kCount;
    };
    EXPECT_TRUE(PumpFor(kPatience, isThere));
    EXPECT_TRUE(sender.Join(kPatience));
    std::vector<int> all(kCount);
    std::iota(all.begin(), all.end(), 1);
    EXPECT_TRUE(Prices(*set) == all);
}

// Every kind of answer with some bytes changed or missing, to series, quotes and books that are open.
TEST_F(RemoteTrades, SurviveDamagedMessages) {
    std::vector<std::unique_ptr<TRecordSet>> series;
    for (const char* request : {"XYZ,T", "XYZ,5", "XYZ,D", "XYZ,W"}) series.push_back(Open(request));
    const std::unique_ptr<LevelIISet> book(session.GetOperatorMgr().CreateLevelIISet("XYZ"));
    const std::unique_ptr<SnapshotSet> quote(session.CreateSnapshotSet("XYZ"));
    book->Init();
    quote->Init();

    RTOpTradeC trades;
    RTOpTraceC traces;
    ESummaryArray days;
    ESummary summary;
    for (int i = 0; i < 200; ++i) {
        const ETrade trade = Trade(1000 + i % 7, i - 200);
        trades.AddRecord(trade);
        traces.AddRecord(trade);
        days.SetValue(days.AddDay(Trade(0).GetETime().GetValue() / ETime::kDay - 200 + uint32_t(i), 12), ESummaryArray::Trade, 1000 + i);
    }
    for (int i = 0; i < 100; ++i) summary.SetValue(i, i * 10);
    std::vector<std::vector<uint8_t>> samples;
    const auto addHistory = [&](EdbType kind, const auto& store) {
        ByteWriter payload;
        store.Save(payload);
        const std::vector<uint8_t> bytes = payload.Release();
        EdbAnswer answer;
        answer.type = KWOMSG_EDBDATA;
        answer.edbType = kind;
        answer.eaServerSym = kKey;
        answer.dwTimeA = Trade(0, -200).GetETime();
        answer.dwTimeZ = Trade(0).GetETime();
        answer.nItems = 200;
        answer.payload = bytes;
        samples.push_back(answer.Bytes());
    };
    addHistory(EDBT_BASALE, trades);
    addHistory(EDBT_TRACE, traces);
    addHistory(EDBT_SUMMARY, days);
    ByteWriter stored;
    summary.Save(stored, 15);
    const std::vector<uint8_t> summaryBytes = stored.Release(), rows = EncodeTrades(std::array{Trade(1), Trade(2), Trade(3)});
    SnapshotAnswer snapshot;
    snapshot.type = KWOMSG_SNAPSHOT;
    snapshot.yChunk = 15;
    snapshot.key = kKey;
    snapshot.summary = summaryBytes;
    samples.push_back(snapshot.Bytes());
    DepthAnswer depth;
    depth.type = KWOMSG_LEVELII_INFO;
    depth.part = 0xFF;
    depth.key = kKey;
    depth.trades = rows;
    samples.push_back(depth.Bytes());
    SymbolInfoAnswer info;
    info.type = KWOMSG_SYMBOLINFO;
    info.found = 1;
    info.key = kKey;
    info.requested = "XYZ";
    info.official = "=" + internal;
    info.sessions = "18010101{62[9:30,16:00,1]}\n";
    samples.push_back(info.Bytes());
    TradeMsg trade;
    trade.trade = Trade(5);
    trade.key = kKey;
    samples.push_back(trade.Bytes());
    TradeSender stream(1, kKey, Trade(5));
    samples.push_back(Packet(KWOMSG_BASALEC_RT_INIT, stream.Begin()));
    samples.push_back(Packet(KWOMSG_BASALEC_RT_UPDATE, stream.Next(Trade(6))));

    std::mt19937 random(5);
    const uint32_t began = ClockMs();
    for (int i = 0; i < 20000; ++i) {
        std::vector<uint8_t> packet = samples[random() % samples.size()];
        if (const MessageRow* row = FindMessage(packet[0]); row->idOffset) packet[row->idOffset] = uint8_t(1 + random() % 20);
        for (uint32_t changes = random() % 4; changes > 0; --changes)
            packet[1 + random() % (packet.size() - 1)] = uint8_t(random() % 3 ? random() : random() % 2 * 255);
        if (random() % 4 == 0) packet.resize(1 + random() % packet.size());
        session.ProcessMsg(packet);
        if (i % 100 == 0) session.Invoke(kInvokeSnapshots);
    }
    EXPECT_LT(ClockMs() - began, 60000u);
}

} // namespace

TEST_F(RemoteTrades, WaitNoLongerForASymbolWhoseLookupWasLostWithItsConnection) {
    session.Hurry();
    server.silent = true;
    EXPECT_FALSE(session.GetEASymbol("XYZ", nullptr, nullptr));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return server.Count(KWOMSG_SYMBOLINFO) > 0; }));
    server.silent = false;
    server.Drop();
    EXPECT_TRUE(PumpFor(kPatience, [&] { return session.GetEASymbol("XYZ", nullptr, nullptr) != 0; }));
}

TEST_F(RemoteTrades, ALookupWithoutAnswerIsSentAgainWhileSomebodyWaits) {
    const auto asked = [&](int count) { return PumpFor(10000, [&] { return server.Count(KWOMSG_SYMBOLINFO) == count; }); };
    answersLookups = false;
    std::unique_ptr<SnapshotSet> quote(session.GetOperatorMgr().CreateSnapshotSet("ABC"));
    EXPECT_TRUE(asked(1));
    session.Symbols().OnTimer(ClockMs() + 29'000);
    session.Symbols().OnTimer(ClockMs() + 31'000);
    EXPECT_TRUE(asked(2));
    quote.reset();
    session.Symbols().OnTimer(ClockMs() + 62'000);
    EXPECT_FALSE(session.GetEASymbol("ABC", nullptr, nullptr));
    EXPECT_TRUE(asked(3)) << "a new lookup";
}

// Where both services are kept, only these symbols are the remote servers' business.
TEST_F(RemoteTrades, RegionalChartsAskTheirOwnServersAgainAfterALostConnection) {
    globals.m_LogonSettings.UseZentrik = 1;
    Symbology::UserSymbolToInternalSymbol("RV:XYZ", internal);
    session.Hurry();
    const std::unique_ptr<TRecordSet> set = Open("RV:XYZ,5");
    ASSERT_TRUE(set);
    const int asked = server.Count(KWOMSG_EDBDATA);
    EXPECT_GT(asked, 0);
    server.Drop();
    ASSERT_TRUE(Notice(kArkwellLost, 0));
    EXPECT_TRUE(PumpFor(kPatience, [&] { return server.Count(KWOMSG_EDBDATA) > asked; }));
}
