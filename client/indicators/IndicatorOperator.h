// Serves the request for one indicator by its description. Its values are always those of one pass of the formula over all records of the
// input: it keeps a copy of the fields that are read, and lets the formula go on from the first record in which they have changed.
// Its record numbers and times are those of the input.
// Years of minutes need more memory than one turn of the loop can fill. Their columns are made beside the present ones, which are shown
// and follow the market until the formula has gone through the longer ones.
#pragma once
#include "client/indicators/Indicator.h"
#include "client/operators/CustomPriceTypeOperator.h"

class IndicatorOperator : public CustomPriceTypeOperator, private InputSink {
public:
    IndicatorOperator(uint16_t type, SessionServices& session);

    const char* GetClassName() const override { return m_indicator.className; }
    bool Parse(const OpRequest& request) override;
    bool Create() override;
    void OnTimer(uint32_t clock) override;
    int OnSize(int mode, int32_t first, int32_t last) override;
    ETime NarrowToView() override;
    bool IsRequestPending() const override { return m_longer || (m_input && m_input->IsRequestPending()); }
    uint8_t GetMinutesDelayed() const override;
    uint16_t GetSessionID() const override { return m_input ? m_input->GetOperator()->GetSessionID() : uint16_t(0); }

    int32_t GetLead() const override;
    int32_t GetIndex(ETime time, bool* approximate) override;
    bool GetETime(int32_t record, int16_t which, uint32_t* out) override;
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override;
    bool GetRecDouble(int32_t record, int16_t field, double* out) const override;
    void ReadColumn(int32_t first, int16_t field, std::span<double> out) const override;
    int16_t GetNFields() const override { return int16_t(m_indicator.outputs.size()); }
    int16_t GetFieldIx(const char* name) const override;

    std::optional<std::string> GetFieldTitle(int16_t field) const override;
    std::string GetTitle() const override;
    std::string GetExpr(bool regionalPrefix) const override;
    std::string GetNewExpr(const std::string& expression) const override; // the same call on "ABC,D"

protected:
    virtual void Compute(Pass& pass) { m_indicator.formula(pass); }
    std::string Named(const std::string& slip) const; // with the indicator's keyword before it
    bool Refuse(const std::string& why) const;        // tells it to whoever made the request, and answers false
    virtual void Release();                           // lets the inputs end too
    void ComputeAnew();                               // after a change of what the formula reads beside the columns
    Arguments& GetArguments() { return m_arguments; }
    const OpRequest& GetInputRequest() const { return m_inputRequest; }

private:
    struct Columns {
        explicit Columns(const Indicator& indicator)
            : inputs(indicator.inputs.size()), outputs(indicator.outputs.size() + indicator.hiddenOutputs) {}
        Index Size() const { return std::ssize(inputs.front()); }
        void Resize(Index size);

        int32_t first = 0; // the input's record at index 0
        std::vector<Pass::Column> inputs, outputs;
    };

    void OnChange(TRecordSet* set, int code, int32_t first, int32_t last) override;
    TimedOperator& Reader() override { return *this; }
    int32_t WithLookback(int32_t wanted) const;
    SessionInfo ReadHours() const;
    int16_t FindInputField(const InputField& field) const;
    void AskForHistory();
    void Follow(int32_t first, int32_t last);
    void FollowAll() { Follow(INT32_MIN, INT32_MAX); }
    bool FollowPriceType();
    bool RepeatsPrices() const; // an average of one is written like the price
    Index FollowRange(int32_t first, Index size);
    Index CopyChanges(Index begin, Index end);
    void BeginLonger(int32_t first, Index size);
    bool FillLonger(); // a turn's part; answers whether more is left. At the end they take the place of the others
    bool FillPart(Columns& columns, Index size);
    bool LacksHistory() const;
    void ComputeFrom(Index from);
    void Report(Index from);
    Pass MakePass(Index from);
    std::string WriteCall(const std::string& inner) const;
    Index Size() const { return m_columns.Size(); }

    const Indicator& m_indicator;
    Arguments m_arguments;
    int32_t m_offset = 0; // the outputs of the input's record n are those of our record n + offset
    int32_t m_lookahead = 0;
    std::string m_innerText;
    OpRequest m_inputRequest;
    std::unique_ptr<TRecordSet> m_input; // null again when the operator ends
    std::vector<int16_t> m_inputFields;
    int16_t m_sourceField = 0;
    std::optional<uint8_t> m_sourceType; // the price type of that field
    double m_unitsPerPrice = 0;
    TradingDays m_days{[this] { return ReadHours(); }};

    Columns m_columns;
    Pass::Column m_fresh;              // input on its way to being compared
    bool m_awaitsOlder = false;        // records before the columns have come, and more are on their way
    bool m_isWithheld = false;         // the first outputs are empty until the records have come from which they follow
    std::unique_ptr<Columns> m_longer; // null, or as far as they are filled
    std::optional<bool> m_heldReset;   // the input's, told or not, until the longer columns are shown

    int32_t m_wantedFirst = INT32_MAX, m_wantedLast = INT32_MIN; // the input's records whose outputs were asked for
    int32_t m_askedFirst = INT32_MAX;                            // as far back as the input was asked
};
