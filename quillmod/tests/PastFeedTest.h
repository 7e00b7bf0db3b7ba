// A started manager with all its feeds over the fake data-access library, and the answers of the history and tick feeds.
#pragma once
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "quillmod/history/HistMgr.h"
#include "quillmod/history/TickMgr.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

struct PastDay {
    int date;
    double open, high, low, last, volume, settlement = 0;
};
struct PastBar {
    int32_t start;
    double open, high, low, last;
    int volume;
};
struct PastTrade {
    int32_t time;
    double price;
    int size;
    uint32_t flags = 1;
    uint32_t number = 0; // of its identity
};

class PastFeedTest : public testing::Test {
    static void Fail(const char*, int, const char*, const char* check) { ADD_FAILURE() << check; }

protected:
    static constexpr int32_t kNoon = 1331121600; // Wednesday, 7 March 2012, 12:00
    enum Flags : uint32_t { kLast = 0x10000000, kMore = 0x20000000 };

    void Start(int feeds = 31) {
        SetTestClock(kNoon, 0);
        manager.SetIntSetting(kSettingFeedMask, feeds);
        manager.Start("user", "secret", 1, 0);
        for (const auto service : {tolbrin::kQuotes, tolbrin::kTicks, tolbrin::kSecondTicks, tolbrin::kHistory})
            if (tolbrin.IsOpen(service)) tolbrin.Connect(service);
        Pump();
    }
    ~PastFeedTest() override {
        manager.Stop();
        SetCheckHook(m_checkHook);
        ClearTestClock();
    }
    void Pump() { // every message that is there
        for (const int kind : {kFeedQuotes, kFeedTicks, kFeedSecondTicks, kFeedHistory})
            if (CFeedMgr* feed = manager.GetFeed(kind)) feed->ReadMessages(0);
    }
    void RunTimers() {
        bool ran = false;
        struct Mark : DeferredCall {
            explicit Mark(bool& ran) : ran(ran) {}
            void Run() override { ran = true; }
            bool& ran;
        };
        for (int i = 0; i < 2; ++i) { // what a call hands in runs with the next ones
            ran = false;
            manager.AddDeferredCall(std::make_unique<Mark>(ran));
            EXPECT_TRUE(PumpFor(5000, [&] { return ran; }));
        }
    }
    void PassTime(int seconds) {
        SetTestClock(Now() + seconds, 0);
        RunTimers();
    }

    FakeTolbrin::Call LastCall(const char* function) {
        const auto calls = tolbrin.Calls(function);
        return calls.empty() ? FakeTolbrin::Call{.function = "none"} : calls.back();
    }

    void SendDays(int32_t id, const std::vector<PastDay>& days, int status = 0, int period = 0, int complete = 1, int adjustFactor = 0) {
        ByteWriter out;
        out.I32(status);
        out.I32(int(days.size()));
        out.Text("XYZ", 32);
        out.Zeros(160 - out.Size());
        for (const int value : {period, complete, adjustFactor, int(id)}) out.I32(value);
        for (const PastDay& day : days) {
            const size_t begin = out.Size();
            out.I32(day.date);
            out.Zeros(4);
            for (const double value : {day.open, day.high, day.low, day.last, day.volume, 0.0, 0.0, 0.0, day.settlement}) out.Double(value);
            out.Zeros(begin + 116 - out.Size());
        }
        Send(tolbrin::kHistory, 77, out);
    }

    struct Head {
        uint32_t flags = kLast;
        int32_t start = 0, end = INT32_MAX;
        int status = 0, interval = 5;
        uint64_t key = 0;
    };
    // Both take their rows oldest first, as people read them; answers carry them the other way round.
    void SendBars(int32_t id, const std::vector<PastBar>& bars, const Head& head) {
        ByteWriter out = Begin(id, bars.size(), head);
        for (auto bar = bars.rbegin(); bar != bars.rend(); ++bar) {
            out.I32(bar->start);
            out.I32(head.interval);
            out.Zeros(8);
            for (const double value : {bar->open, bar->high, bar->low, bar->last}) out.Double(value);
            out.I32(bar->volume);
            out.Zeros(4);
        }
        Send(tolbrin::kSecondTicks, 83, out);
    }
    void SendTrades(int32_t id, const std::vector<PastTrade>& trades, Head head) {
        head.flags |= 4;
        ByteWriter out = Begin(id, trades.size(), head);
        for (auto trade = trades.rbegin(); trade != trades.rend(); ++trade) {
            const size_t begin = out.Size();
            out.I32(trade->time);
            out.U32(trade->flags);
            out.I32(trade->time);
            out.U32(trade->number);
            out.Zeros(8);
            out.Double(trade->price);
            out.I32(trade->size);
            out.Zeros(begin + 96 - out.Size());
        }
        Send(tolbrin::kSecondTicks, 82, out);
    }

    void SendAbilities(int bits) {
        ByteWriter out;
        out.Zeros(4);
        out.Text("$TSDAYS", 40);
        out.Text("SERVER=X TSCAPS=" + std::to_string(bits), 256);
        out.Zeros(24);
        Send(tolbrin::kSecondTicks, 6, out);
    }

    // A trade as the quote feed tells it; its time is its number too, unless there is one.
    void SendTrade(int32_t time, double price, int size, const char* symbol = "XYZ", int number = 0) {
        ByteWriter trade;
        trade.Double(price);
        trade.Double(size);
        trade.I32(time);
        trade.I32(number ? number : time);
        trade.Zeros(3);
        trade.U8(1 | 2 | 8 | 0x20); // price, size, time and identity
        trade.Zeros(8);
        tolbrin.Send(tolbrin::kQuotes, 28,
                     FakeRecords()
                         .Char(1, 'B')
                         .Text(13, symbol)
                         .Bytes(331, {reinterpret_cast<const char*>(trade.Data()), trade.Size()}, 68)
                         .Text(17, "B@@@@H")
                         .Time(15, time)
                         .Time(16, time)
                         .End());
        Pump();
    }
    void SendImage(const FakeRecords& record) {
        tolbrin.Send(tolbrin::kQuotes, 28, record);
        Pump();
    }

    FakeTolbrin tolbrin;
    CInternalManager manager;
    std::vector<std::string> log;

private:
    const CheckHook m_checkHook = SetCheckHook(Fail);
    static ByteWriter Begin(int32_t id, size_t count, const Head& head) {
        ByteWriter out;
        out.Zeros(8);
        out.U32(head.flags);
        for (const int32_t value : {head.start, head.end, int32_t(head.interval), id, 0}) out.I32(value);
        out.Text("XYZ", 32);
        out.I32(head.status);
        out.I32(int32_t(count));
        out.Zeros(4);
        out.U64(head.key);
        out.Zeros(348 - out.Size());
        return out;
    }
    void Send(tolbrin::Service service, int kind, const ByteWriter& out) {
        tolbrin.Send(service, kind, 0, "", {reinterpret_cast<const char*>(out.Data()), out.Size()});
        Pump();
    }
};
