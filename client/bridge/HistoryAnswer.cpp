#include "client/bridge/HistoryAnswer.h"

#include "client/bridge/AdapterSession.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/transport/RTOpTrade.h"

HistoryAnswer::HistoryAnswer(SessionServices& session, const EdbRequest& request) : m_session(session) {
    m_answer.edbType = request.edbType;
    m_answer.yDelayed = request.yDelayed;
    m_answer.pOperator = request.pOperator;
    m_answer.eaServerSym = request.eaServerSymbol;
}

HistoryAnswer::~HistoryAnswer() {
    m_answer.wSeq = EdbAnswer::kLast;
    m_session.ReceiveLocal(m_answer);
}

void HistoryAnswer::Send(const std::vector<uint8_t>& payload, uint32_t count, ETime first, ETime last) {
    m_answer.dwTimeA = first;
    m_answer.dwTimeZ = last;
    m_answer.nItems = count;
    m_answer.payload = payload;
    m_session.ReceiveLocal(m_answer);
    ++m_answer.wSeq;
    m_answer.payload = {};
}

std::optional<uint8_t> BeginLiveData(ServerKey key) {
    MyQuoteListener& quote = QuoteListeners().GetAdapter(key);
    quote.Follow();
    return quote.GetPriceType();
}

void SendLiveTicks(OpId op, ServerKey key, const std::vector<ETrade>& ticks) {
    RTOpTradeC store;
    for (const ETrade& tick : ticks) store.AddRecord(tick);
    ByteWriter out;
    store.Save(out);
    const std::vector<uint8_t> payload = out.Release();
    EdbAnswer answer;
    answer.wSeq = EdbAnswer::kLive;
    answer.pOperator = op;
    answer.eaServerSym = key;
    answer.dwTimeA = store.GetFirstETime();
    answer.dwTimeZ = store.GetLastETime();
    answer.nItems = uint32_t(ticks.size());
    answer.payload = payload;
    TheSession().ReceiveLocal(answer);
}

void TellChange(ServerKey key, bool delayed, ETime from) {
    if (from == ETime()) return;
    const uint32_t value = from.GetValue();
    FixMsg message;
    message.delayed = delayed;
    message.key = key;
    message.data = {reinterpret_cast<const uint8_t*>(&value), sizeof value};
    TheSession().ReceiveLocal(message);
}
