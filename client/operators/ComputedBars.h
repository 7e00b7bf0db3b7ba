// Bars that are computed from those of other requests.
#pragma once
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/OperatorAssistant.h"
#include "client/transport/FieldArray.h"

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

class ComputedBars : public CustomPriceTypeOperator {
public:
    enum Field : int16_t { Open, High, Low, Close, AvgHL, AvgHLC, AvgOHLC, AvgOC, Volume, FieldCount };

    static bool IsFieldName(std::string_view name);

    using CustomPriceTypeOperator::CustomPriceTypeOperator;
    bool Create() override; // the inputs have their requests
    void OnTimer(uint32_t clock) override;
    bool IsRequestPending() const override; // of any input
    uint16_t GetSessionID() const override { return Scale() ? Scale()->GetOperator()->GetSessionID() : uint16_t(0); }
    int OnSize(int mode, int32_t first, int32_t last) override;
    bool OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) override;
    void OnInputReset(TRecordSet* set) override;
    bool IsNumber() const override { return std::ranges::all_of(m_inputs, &Input::isNumber); } // as 3 / 7 in XYZ * 3 / 7
    int32_t GetLead() const override;
    int32_t GetIndex(ETime time, bool* approximate) override;
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override;
    std::optional<std::string> GetFieldTitle(int16_t field) const override;
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override { return m_fields.GetDouble(record, field, out); }
    void ReadColumn(int32_t first, int16_t field, std::span<double> out) const override { m_fields.ReadColumn(first, field, out); }
    uint8_t GetPriceType(int16_t field) const override;
    int16_t GetNFields() const override { return FieldCount; }
    int16_t GetFieldIx(const char* name) const override { return m_fields.FindField(name); }

protected:
    // A value that is missing is not a number.
    struct Bar : std::array<double, FieldCount> {
        Bar();
        void Average();
    };
    struct Input {
        OpRequest request;
        std::unique_ptr<TRecordSet> set; // null again when the operator ends
        std::array<int16_t, FieldCount> fields{};
        bool hasTimes = false; // a number has none
        bool isNumber = false;
        Bar Read(int32_t record) const;
    };
    struct Range {
        int32_t first, last;
    };
    bool OpenInput(Input& input); // by its request
    virtual void AskInputs(int32_t first, int32_t last);
    virtual Range ToOwnRecords(const TRecordSet* /*input*/, Range changed) const { return changed; }
    virtual void DecidePriceType() = 0;
    virtual Bar Compute(int32_t record) const = 0;
    void Calculate(Range range);
    bool Store(int32_t record, int16_t field, double value);
    TRecordSet* Scale() const { return m_inputs[m_scale].set.get(); }

    OperatorAssistant m_assistant{*this}; // outlives the inputs
    std::vector<Input> m_inputs;
    size_t m_scale = 0; // the input whose record numbers and times are also ours
    FieldArray m_fields;
};
