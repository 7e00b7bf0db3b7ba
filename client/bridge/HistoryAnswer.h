// How adapters answer requests for history.
#pragma once
#include "client/operators/SessionServices.h"
#include "client/transport/Messages.h"

#include <optional>

// Blocks, the newest first, and always a closing one, so that no operator waits for ever.
class HistoryAnswer {
public:
    HistoryAnswer(SessionServices& session, const EdbRequest& request);
    ~HistoryAnswer();
    HistoryAnswer(const HistoryAnswer&) = delete;
    HistoryAnswer& operator=(const HistoryAnswer&) = delete;

    template <class Store> void AddBlock(const Store& store, ETime first, ETime last) {
        ByteWriter out;
        store.Save(out);
        Send(out.Release(), uint32_t(store.GetNItems()), first, last);
    }

private:
    void Send(const std::vector<uint8_t>& payload, uint32_t count, ETime first, ETime last);
    SessionServices& m_session;
    EdbAnswer m_answer;
};

// From here on the live trades of a symbol go behind the answers. The answer: the type of its prices, nothing while that is not known.
std::optional<uint8_t> BeginLiveData(ServerKey key);
void SendLiveTicks(OpId op, ServerKey key, const std::vector<ETrade>& ticks); // which follow what it has been answered
void TellChange(ServerKey key, bool delayed, ETime from);                     // whoever has history from then on asks for it again
