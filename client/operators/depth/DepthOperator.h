// What books and regional quotes have in common: one symbol, its texts, and the way in which rows tell their time.
#pragma once
#include "client/include/LevelIIIds.h"
#include "client/operators/LevelTwoOperator.h"

class DepthOperator : public LevelTwoOperator {
public:
    using LevelTwoOperator::LevelTwoOperator;

    bool Parse(const OpRequest& request) override;
    void OnSecondFlag(uint8_t lostServices) override { SharedOnSecondFlag(*this, m_deleteTimer, lostServices); }
    int Compare(const Operator& other) const override;
    std::string GetTitle() const override { return SymbolTitle(); }
    std::string GetExpr(bool regionalPrefix) const override;

protected:
    void ReplayBook(); // for a set that joins when the rows are there
    std::string SymbolTitle() const;
    std::string TimeText(ETime time, int second) const;

    SymbolHandle m_symbol = 0;
    bool m_notFound = false;
};
