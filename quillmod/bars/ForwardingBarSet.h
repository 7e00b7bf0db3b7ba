// A bar set around another one: asks the inner set, and answers the defaults of an empty series without one.
#pragma once
#include "quillmod/include/IBarSet.h"

class ForwardingBarSet : public IBarSet {
public:
    explicit ForwardingBarSet(int threadModel) : IBarSet(threadModel) {}

    const char* GetSymbol() const override { return m_inner ? m_inner->GetSymbol() : ""; }
    IBar::EINTERVAL GetInterval() const override { return m_inner ? m_inner->GetInterval() : IBar::EINTERVAL{}; }
    int GetMultiplier() const override { return m_inner ? m_inner->GetMultiplier() : 1; }
    double GetMultiplierValue() const override { return m_inner ? m_inner->GetMultiplierValue() : 1; }
    int GetCount() const override { return m_inner ? m_inner->GetCount() : 0; }
    IBar* GetLastBar() const override { return m_inner ? m_inner->GetLastBar() : nullptr; }
    int32_t GetLastBarTime() const override { return m_inner ? m_inner->GetLastBarTime() : 0; }
    int32_t GetFirstBarTime() const override { return m_inner ? m_inner->GetFirstBarTime() : 0; }
    IBar* GetBar(int index) const override { return m_inner ? m_inner->GetBar(index) : nullptr; }
    int IsComplete() const override { return m_inner ? m_inner->IsComplete() : 0; }
    int IsCIDPending() const override { return m_inner ? m_inner->IsCIDPending() : 0; }
    int RequestMoreBars(int count) override { return m_inner ? m_inner->RequestMoreBars(count) : 0; }
    // clang-format off
    void Refresh() override { if (m_inner) m_inner->Refresh(); }
    void ShrinkToTime(int32_t time, int compact) override { if (m_inner) m_inner->ShrinkToTime(time, compact); }
    void ShrinkToCount(uint32_t count, int compact) override { if (m_inner) m_inner->ShrinkToCount(count, compact); }
    // clang-format on
    int HasMoreData() const override { return m_inner ? m_inner->HasMoreData() : 0; }
    int GetErrorCode() const override { return m_inner ? m_inner->GetErrorCode() : 0; }

    IBarSet* GetInner() const { return m_inner; }

protected:
    void SetInner(IBarSet* inner) { m_inner = inner; }

private:
    IBarSet* m_inner = nullptr; // the derived class decides who owns it
};
