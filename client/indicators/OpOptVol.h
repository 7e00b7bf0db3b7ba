// The total volumes of the puts and of the calls that a list file names: "OPTVOL(XYZ,Lists/XYZ.sym),D". The first argument only lends its
// interval and settings. As the series are many, their changes are collected and added up once in each timer step.
#pragma once
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/OperatorAssistant.h"
#include "client/transport/FieldArray.h"

class OpOptVol : public CustomPriceTypeOperator {
public:
    OpOptVol(uint16_t type, SessionServices& session);

    const char* GetClassName() const override { return ""; }
    bool Parse(const OpRequest& request) override;
    bool Create() override; // fails while none of the symbols is known; the others join as they are found
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    void OnTimer(uint32_t clock) override;
    int OnSize(int mode, int32_t first, int32_t last) override;
    bool OnInputDataChanged(TRecordSet* set, int32_t first, int32_t last) override;

    int32_t GetIndex(ETime time, bool* approximate) override { return m_scale ? m_scale->GetIndex(time.GetValue(), approximate) : 0; }
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override { return m_scale && m_scale->GetETime(record, which, out); }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override { return m_totals.GetDWord(record, field, out); }
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override { return m_totals.GetDouble(record, field, out); }
    void ReadColumn(int32_t first, int16_t field, std::span<double> out) const override { m_totals.ReadColumn(first, field, out); }
    int16_t GetNFields() const override { return m_totals.GetNFields(); }
    int16_t GetFieldIx(const char* name) const override { return m_totals.FindField(name); }
    std::optional<std::string> GetFieldTitle(int16_t field) const override;
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;

private:
    enum Side : int16_t { Puts, Calls }; // also the fields
    struct Series {
        std::string symbol;
        Side side;
        std::unique_ptr<TRecordSet> set; // null while the symbol is not known
    };
    struct Range {
        int32_t first = INT32_MAX, last = INT32_MIN;
        bool IsEmpty() const { return first > last; }
        void Include(const Range& other);
    };

    void ReadList(const std::string& text);
    bool Open(Series& series);
    void Ask(const Series& series, Range range);
    void NoteAllOf(const Series& series);
    int32_t Translate(const TRecordSet& from, int32_t record, const TRecordSet& to) const;
    Range Covering(const TRecordSet& set, Range range) const;
    void AddUp(Range range);

    std::string m_templateText, m_path;
    OpRequest m_template;
    OperatorAssistant m_assistant{*this}; // outlives the sets
    std::vector<Series> m_series;
    TRecordSet* m_scale = nullptr; // the series whose record numbers and times are also ours
    Range m_wanted, m_changed;
    bool m_symbolsFound = false; // since the last timer step
    FieldArray m_totals;
};
