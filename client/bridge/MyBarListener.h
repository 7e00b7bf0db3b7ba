// Serve requests for bars from a live bar set. Live trades come to the operators from the symbol's quote adapter, like everybody's.
#pragma once
#include "client/bridge/HistoryAnswer.h"
#include "client/bridge/MyListenerMap.h"
#include "quillmod/include/IBarSet.h"

class MyBarListener : public MyListenerBase<IBarListener, EdbRequest> {
public:
    using MyListenerBase::MyListenerBase;
    ~MyBarListener() override { Unsubscribe(); }

    void Subscribe() override; // serves what waits
    void Unsubscribe() override;
    void OnHalt() override;
    void Refresh() override { TellChange(m_serverKey, m_delayed, m_from); }
    void OnTimer(uint32_t clock) override;
    bool IsSubscribed() const override { return m_set != nullptr; }

protected:
    virtual IBar::EINTERVAL GetInterval() const = 0;
    virtual void AddBlocks(const std::vector<const IBar*>& bars, HistoryAnswer& answer, uint8_t priceType) = 0;
    virtual ETime TimeOf(const IBar& bar) const = 0;

private:
    void OnBackFill(IBarSet* set) override;
    void OnBackFillComplete(IBarSet* set) override;
    void OnCIDApplied(IBarSet*) override { Refresh(); }
    void OnCIDPending(IBarSet* set) override { set->Refresh(); }
    void OnBarUpdate(IBarSet*, IBar*) override {}
    void OnBarError(IBarSet* set, int code) override;
    void Open(ETime from);
    void AnswerWaiting();

    IBarSet* m_set = nullptr;
    ETime m_from; // what it has, or is getting
    ETime m_told; // the newest bar of the last answer
};

// A trace of four prices each bar. One adapter an operator.
class MyMinuteBarListener : public MyBarListener {
public:
    MyMinuteBarListener(std::string symbol, ServerKey key, OpId op, std::string description, int minutes)
        : MyBarListener(std::move(symbol), key, op, std::move(description)), m_minutes(minutes) {}

private:
    IBar::EINTERVAL GetInterval() const override { return IBar::EINTERVAL(m_minutes); }
    void AddBlocks(const std::vector<const IBar*>& bars, HistoryAnswer& answer, uint8_t priceType) override;
    ETime TimeOf(const IBar& bar) const override;
    const int m_minutes;
};

// Day records, for everybody who wants the symbol.
class MyDailyBarListener : public MyBarListener {
public:
    using MyBarListener::MyBarListener;

private:
    IBar::EINTERVAL GetInterval() const override { return IBar::kDaily; }
    void AddBlocks(const std::vector<const IBar*>& bars, HistoryAnswer& answer, uint8_t priceType) override;
    ETime TimeOf(const IBar& bar) const override;
};

MyListenerMap<MyMinuteBarListener>& MinuteBarListeners();
MyListenerMap<MyDailyBarListener>& DailyBarListeners();
