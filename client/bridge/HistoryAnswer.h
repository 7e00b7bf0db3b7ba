// An adapter's answer to a history request: blocks, the newest first, and always a closing one, so that no operator waits for ever.
#pragma once
#include "client/session/SessionServices.h"
#include "client/transport/Messages.h"

class HistoryAnswer {
public:
    HistoryAnswer(SessionServices& session, const EdbRequest& request) : m_session(session) {
        m_answer.edbType = request.edbType;
        m_answer.yDelayed = request.yDelayed;
        m_answer.pOperator = request.pOperator;
        m_answer.eaServerSym = request.eaServerSymbol;
    }
    ~HistoryAnswer() {
        m_answer.wSeq = EdbAnswer::kLast;
        m_session.ReceiveLocal(m_answer);
    }
    HistoryAnswer(const HistoryAnswer&) = delete;
    HistoryAnswer& operator=(const HistoryAnswer&) = delete;

    template <class Store> void AddBlock(const Store& store, ETime first, ETime last) {
        ByteWriter out;
        store.Save(out);
        const std::vector<uint8_t> payload = out.Release();
        m_answer.dwTimeA = first;
        m_answer.dwTimeZ = last;
        m_answer.nItems = uint32_t(store.GetNItems());
        m_answer.payload = payload;
        m_session.ReceiveLocal(m_answer);
        ++m_answer.wSeq;
        m_answer.payload = {};
    }

private:
    SessionServices& m_session;
    EdbAnswer m_answer;
};
