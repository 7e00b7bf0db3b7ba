// What tests of bar series share: a scripted session and data manager, a sink that writes notices down, short ways to read.
#pragma once
#include "client/operators/bars/BarOperator.h"
#include "client/refdata/MarketTime.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

struct BarSink : ITRecSetSink {
    std::vector<std::vector<int32_t>> calls;
    void OnChange(TRecordSet*, int code, int32_t a, int32_t b) override { calls.push_back({code, a, b}); }
    std::vector<std::vector<int32_t>> Take() { return std::exchange(calls, {}); }
};

inline int32_t Utc(int year, int month, int day, int hour = 0, int minute = 0) { // hours are Eastern; without one it is the date
    ETime time;
    time.SetYMD(year, month, day);
    time.SetHMS(hour, minute, 0);
    return int32_t(hour ? MarketToUtc(time) : MarketDateToUtc(time));
}

struct BarHost : testing::Test {
    ScriptedQuillmod manager, successor;
    ScriptedSession session;
    BarSink sink;
    std::unique_ptr<TRecordSet> set;

    BarHost() {
        session.globals.m_bMaintainZentrikConnection = 1;
        session.globals.m_pQuillmod = &manager;
        session.AddSymbol("NYSE:XYZ", "Xyz Corp.");
        session.serverTime = UtcToMarket(Utc(2016, 2, 3, 11, 2)); // a Wednesday
    }
    bool Create(const char* request, int records = 50) {
        set.reset(session.GetOperatorMgr().CreateTRecordSet(request, TRecordSet::Slides));
        if (!set) return false;
        set->SetSink(&sink);
        return set->Init(records, 0) > 0;
    }
    ScriptedBarSet& Open(const char* request, int records = 50) {
        EXPECT_TRUE(Create(request, records)) << request;
        return manager.LastSet();
    }
    std::vector<double> Read(int32_t record, std::initializer_list<const char*> names) const { // nothing for a missing value
        std::vector<double> values;
        for (const char* name : names)
            if (double value; set->GetRecDouble(record, set->GetFieldIx(name), &value)) values.push_back(value);
        return values;
    }
    std::vector<double> Bar(int32_t record) const { return Read(record, {"Open", "High", "Low", "Close", "Volume", "OpenInt"}); }
};
