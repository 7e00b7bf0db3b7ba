// The quote of one symbol straight from the data-manager library.
#pragma once
#include "client/operators/quotes/QuoteReader.h"
#include "client/operators/quotes/ServerDefinedValues.h"
#include "client/operators/quotes/SnapshotCore.h"

class Quillmod;

class OpFastSnapshot : public SnapshotCore, protected IQuoteListener {
public:
    OpFastSnapshot(uint16_t type, SessionServices& session) : SnapshotCore(type, session), m_reader(session) {}
    ~OpFastSnapshot() override { OpFastSnapshot::ReleaseDataManager(); }

    const char* GetClassName() const override { return "OpFastSnapshot"; }
    void OnTimer(uint32_t clock) override;
    void ReleaseDataManager() override;
    bool OnSymbolNotif(const char* lookup, SymbolHandle symbol, uint8_t delayed) override;
    int Compare(const Operator& other) const override;
    uint8_t GetMinutesDelayed() const override;
    bool IsRequestPending() const override { return GetSymbolStatus() == SymbolStatus::LookingUp; }
    std::string GetTitle() const override;

    bool Init() override;
    bool GetDWord(int16_t field, uint32_t* out) override;
    bool GetDouble(int16_t field, double* out) override;
    std::optional<double> GetExactValue(int16_t field) override;
    bool FillBuff(int16_t field, std::string& text) override;
    uint8_t GetPriceType(int16_t field) const override;
    void SubscribeServerDefinedField(int16_t field) override;
    void UnsubscribeServerDefinedField(int16_t field) override;
    SymbolStatus GetSymbolStatus() const override;
    bool IsFollowed() const override { return !m_isDropped; }
    void ForceRefresh() override;
    void RequestChunkData() override { ForceRefresh(); }

private:
    int64_t DayAtExchange(ETime time) const override;
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;
    bool IsServed() const; // by the data manager that there is now; another one took its quotes along
    const IQuote* Source() const { return IsServed() ? m_quoteSource : nullptr; }
    void Subscribe();
    void Take(const IQuote& quote);
    void FollowContract(const IQuote& quote, SummaryChanges& changed);
    bool IsSplitSince(const IQuote& quote);
    bool IsKnownAsOtherOption(const IQuote& quote) const;
    void NoteUnmarked(const IQuote& quote);

    QuoteReader m_reader;
    std::unique_ptr<ServerDefinedValues> m_serverDefined; // from the first subscription on
    Quillmod* m_manager = nullptr;
    IQuote* m_quoteSource = nullptr;
    bool m_wanted = false;
    bool m_complete = false;  // a whole record has come
    bool m_isDropped = false; // since then an error: another server may not know the symbol
    int32_t m_expiryDate = 0; // of a contract
    double m_strike = 0;
    ETime m_namedOn; // the day of the last look for splits
};
