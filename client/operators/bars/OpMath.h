// Two series joined by a sign: XYZ * ABC, XYZ - MA(XYZ,Close,20,0), or the bar with the larger volume of XYZ | ABC.
#pragma once
#include "client/operators/ComputedBars.h"

class OpMath : public ComputedBars {
public:
    OpMath(uint16_t type, SessionServices& session);
    const char* GetClassName() const override { return "OpMath"; }
    bool Parse(const OpRequest& request) override; // not for ticks
    bool Create() override;
    int OnSize(int mode, int32_t first, int32_t last) override;
    std::string GetTitle() const override;
    int GetLeastTitle() const override; // what is cut earlier reads like one of the two
    std::string GetExpr(bool regionalPrefix) const override;

private:
    uint32_t LengthOfCutBar(size_t from) const;
    int32_t FirstToAsk(int32_t first) const;
    void ReadCommonPart(int32_t record, int32_t other, Bar& ours, Bar& theirs) const;

    void AskInputs(int32_t first, int32_t last) override;
    Range ToOwnRecords(const TRecordSet* input, Range changed) const override;
    void DecidePriceType() override;
    Bar Compute(int32_t record) const override;
    Bar Merge(const Bar& a, const Bar& b) const;
    int32_t Translate(size_t from, int32_t record, bool* outside = nullptr) const; // to the number in the other input
    std::string Join(const std::string& left, const std::string& right) const;
    std::string SignText() const;

    std::array<size_t, 2> m_finer{}; // the input with shorter bars of each of the two; 0: none
};
