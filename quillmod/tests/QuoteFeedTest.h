// A started manager with a quote feed over the fake data-access library.
#pragma once
#include "platform/core/include/Bytes.h"
#include "platform/core/include/MsgWnd.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

struct QuoteListener : IQuoteListener {
    explicit QuoteListener(std::vector<std::string>& log, std::string name = "") : log(log), name(std::move(name)) {}
    void OnQuoteUpdate(IQuote* quote) override { Add(quote, "update"); }
    void OnQuoteError(IQuote* quote, int code) override { Add(quote, "error " + std::to_string(code)); }
    void OnQuoteCID(IQuote* quote, CID::IEvent*) override { Add(quote, "correction"); }
    void Add(IQuote* quote, const std::string& what) {
        log.push_back(name + quote->GetSymbol() + " " + what);
        if (then) then();
    }
    std::vector<std::string>& log;
    std::string name;
    std::function<void()> then;
};

class QuoteFeedTest : public testing::Test {
protected:
    void Start(const char* user = "user", const char* password = "secret", int flags = 0) {
        manager.SetIntSetting(kSettingFeedMask, kFeedQuotes);
        manager.Start(user, password, 1, flags);
        feed = manager.GetQuoteMgr();
        Connect();
    }
    void Connect() {
        tolbrin.Connect(tolbrin::kQuotes);
        Pump();
        ASSERT_TRUE(feed->IsConnected());
    }
    // Until every message that is already there has been read.
    void Pump() { feed->ReadMessages(0); }
    void RunDeferredCalls() {
        bool ran = false;
        struct Mark : DeferredCall {
            explicit Mark(bool& ran) : ran(ran) {}
            void Run() override { ran = true; }
            bool& ran;
        };
        manager.AddDeferredCall(std::make_unique<Mark>(ran));
        EXPECT_TRUE(PumpFor(5000, [&] { return ran; }));
    }
    void Play(const FakeRecords& records) {
        tolbrin.Send(tolbrin::kQuotes, 28, records);
        Pump();
    }
    void PlayStatus(const std::string& text, int code, int flags = 0, int detail = 0, const char* word = "") {
        ByteWriter out;
        out.Text(text, 56);
        out.Text(word, 256);
        for (const int value : {code, flags, detail}) out.I32(value);
        tolbrin.Send(tolbrin::kQuotes, 78, 0, text, {reinterpret_cast<const char*>(out.Data()), out.Size()});
        Pump();
    }
    static FakeRecords Trade(const std::string& symbol, double price) {
        return FakeRecords().Char(1, 'B').Text(13, symbol).Text(17, "B@@@@H").Double(19, price).End();
    }
    static double Number(const IQuote* quote, IQuote::EFIELD field) {
        double value;
        return quote->GetDouble(field, value) ? value : -999;
    }
    static std::string Text(const IQuote* quote, IQuote::EFIELD field) {
        char text[64];
        return quote->GetString(field, text, sizeof text) ? text : "none";
    }

    FakeTolbrin tolbrin;
    CInternalManager manager;
    CQuoteMgr* feed = nullptr;
    std::vector<std::string> log;
    QuoteListener a{log, "a "}, b{log, "b "};
};
