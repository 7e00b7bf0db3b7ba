// Serves the tick requests of one operator. Its live tick set knows where history and live ticks meet and what was corrected, so the
// operator gets both from here: from the symbol's quote adapter a live tick could be one that the history has already.
#pragma once
#include "client/bridge/MyListenerMap.h"
#include "client/operators/ticks/TicReader.h"
#include "client/transport/Messages.h"
#include "quillmod/include/ITicSet.h"

class MyTicSetListener : public MyListenerBase<ITicListener, EdbRequest> {
public:
    using MyListenerBase::MyListenerBase;
    ~MyTicSetListener() override { Unsubscribe(); }

    void Subscribe() override; // serves what waits
    void Unsubscribe() override;
    void OnHalt() override {} // it ends with its operator; that others leave the symbol must not cost this one its live ticks
    void Refresh() override;
    void AskAnew(); // another contract has the name
    void OnTimer(uint32_t clock) override;
    void Dump(std::vector<std::string>& lines) const override;
    bool IsSubscribed() const override { return m_set != nullptr; }

private:
    void OnTicBackFill(ITicSet*) override {}
    void OnTicBackFillComplete(ITicSet* set) override;
    void OnTicUpdate(ITicSet* set, ITic* tic) override;
    void OnTicError(ITicSet* set, int code) override;
    void OnTicCID(ITicSet* set, int index, CID::IEvent* event) override;
    void OnUnderlyingChanged(ITicSet*) override;

    void Open(ETime from, ETime to);
    void AnswerWaiting();
    void Answer(const EdbRequest& request, uint8_t priceType);

    ITicSet* m_set = nullptr;
    ETime m_from, m_to;                    // what it has, or is getting; to 0: it is live
    ETime m_told;                          // the newest tick of the last answer
    bool m_isOtherContract = false;        // behind the name, and nobody has been told
    std::optional<TicReader> m_liveReader; // has read up to the newest tick; nothing until an answer reached that far
};
MyListenerMap<MyTicSetListener>& TicSetListeners();
