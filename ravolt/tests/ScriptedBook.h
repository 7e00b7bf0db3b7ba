// An order book whose rows come from the test.
#pragma once
#include "client/include/LevelIISet.h"
#include "client/transport/Messages.h"
#include "tests/support/ScriptedSession.h"

struct ScriptedOrder {
    std::string maker;
    int32_t cents = 0;
    uint32_t size = 100; // 0 takes the order back
    int minute = 0;      // after the session's time
    char indicator = 0;
    uint32_t number = 0; // tells the orders of one maker apart
    uint16_t side = kTradeBid;

    void SendTo(Operator& book) const {
        ETrade row;
        row.SetETime(book.GetSession().GetServerETime() + ETime(uint32_t(minute) * ETime::kMinute));
        row.yPriceType = 12;
        row.wFlags = side;
        row.dwCoExg = book.GetSession().GetMarketMakerId(maker.c_str()) | number << 16;
        row.dwIndcs_Container = uint8_t(indicator);
        row.lPrice = cents;
        row.dwSize = size;
        book.OnMsgDataRcv(KWOMSG_BASALE, &row, sizeof row);
    }
};

class ScriptedBook {
public:
    ScriptedBook() {
        m_session.AddSymbol("NYSE:XYZ");
        m_set.reset(m_session.GetOperatorMgr().CreateLevelIISet("XYZ"));
    }
    void Send(const std::vector<ScriptedOrder>& orders) {
        for (const ScriptedOrder& order : orders) order.SendTo(*m_session.GetOperatorMgr().FindOperator(1));
    }
    const LevelIISet& Set() const { return *m_set; }

private:
    ScriptedSession m_session;
    std::unique_ptr<LevelIISet> m_set;
};
