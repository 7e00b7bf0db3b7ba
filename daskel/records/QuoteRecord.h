// The base of all records with prices. Its values are told by their typed field ids and kept as its kind's table says.
#pragma once
#include "daskel/records/ChainFilter.h"
#include "daskel/records/FieldRows.h"
#include "daskel/records/RecordStore.h"
#include "daskel/records/VeskText.h"
#include "formats/records/ShortRecord.h"

// The bits of the status characters behind the first.
constexpr uint8_t kHasOptionsBit = 0x04;                                                       // second
constexpr uint8_t kWithdrawsLast = 0x01, kWithdrawsQuote = 0x02, kShortHeadBit = 0x04;         // third
constexpr uint8_t kWithdrawsAll = 0x01, kOpenToAll = 0x02, kOptionServices = 0x04;             // fifth
constexpr uint8_t kBringsLast = 0x08, kBringsBid = 0x10, kBringsAsk = 0x20, kBringsAny = 0x38; // sixth
constexpr uint8_t kStatusMark = 0x40;                                                          // makes each a printable character
using StatusBytes = std::array<uint8_t, 6>;

// A field in the groups of the short form.
struct ShortField {
    enum When { New, Present, Always }; // new: changed, or present when the whole record goes out
    fields::Id id;
    When when = New;
    fields::Id date{};
};
struct ShortGroups {
    std::vector<ShortField> values, prices, numbers, texts;
};

class CQuoteRecord : public CDBBase {
public:
    // Values. Number and Text also answer for the fields that a kind keeps without a row.
    bool Has(fields::Id id) const { return m_present.Has(m_table->Find(id)); }
    bool Changed(fields::Id id) const { return m_changed.Has(m_table->Find(id)); } // by the last merge
    bool HasValues() const { return (m_present & m_table->valueRows).Any(); }
    bool HasPrices() const { return (m_present & m_table->priceRows).Any(); }
    bool HasStatus() const { return statusBytes[0] != 0; }
    MaybeNumber Number(fields::Id id) const;
    std::string_view Text(fields::Id id) const;
    const PriceField* Price(fields::Id id) const; // none when it is absent
    void SetNumber(fields::Id id, double value);  // both pass over a field without a row
    void SetText(fields::Id id, std::string_view text);
    void Withdraw(std::initializer_list<fields::Id> ids) { Withdraw(m_table->Rows(ids)); }

    void Reset() override;
    void LoadTyped(std::span<const uint8_t> fieldArea) override;
    int Update(RecordStore& store, UpdateMode mode) override;
    int Merge(const CDBBase& incoming) override;
    void NewDay() override;
    void Refresh(RecordStore& store) override;
    void ClearQuote(); // of a stored record; the regional quotes that it holds stay
    char ExchangeLetter() const override { return exchangeCode; }
    int MakeVesk(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options = {}) const override;

    char Letter() const;
    const DerivedNames& Names() const;
    virtual RecordRights Rights() const;
    virtual ChainValues GetChainValues() const;
    // Under which names an update goes out, and how much each is wanted.
    struct NamedInterest {
        const DerivedNames* names;
        uint32_t wanted;
    };
    virtual std::array<NamedInterest, 2> DeliveryNames(const RecordAudience&, const CQuoteRecord& /*update*/, uint32_t wanted) const {
        return {{{&Names(), wanted}, {nullptr, 0}}};
    }
    OutputForms FormsOf(const CQuoteRecord& update) const;
    virtual StatusBytes StatusText(uint32_t outputFlags) const; // as it goes out
    virtual bool IsOutsideSession() const { return false; }     // the newest trade

    StatusBytes statusBytes{};
    char baseCode = 0, subType = 0;
    char exchangeCode = 0;
    RecordId recordId;

protected:
    CQuoteRecord(const FieldTable& table, SymbolKind symbolKind);

    // The steps of loading.
    virtual void Loaded() {}                              // also after a binary record
    virtual void LoadOtherField(const TypedField& field); // one without a row
    void FinishLoading();
    void ForgetReceived() { m_received = {}; }
    std::span<const uint8_t> Received() const { return m_received; }

    // The steps of Update.
    virtual CQuoteRecord* FindStored(const RecordStore& store) const;
    virtual CQuoteRecord* StoreNew(RecordStore& store) const; // a copy of this record; none when it is refused
    virtual uint32_t Interest(const RecordAudience& audience, const CQuoteRecord& known) const;
    virtual bool IsStorable(const RecordAudience&, const CQuoteRecord* /*stored*/, uint32_t /*wanted*/) const { return true; }

    // The steps of Merge.
    virtual bool IsContract() const { return false; } // which ends; then its name may stand for another one
    virtual void BeforeMerge(const CQuoteRecord& /*incoming*/) {}
    virtual void MergeStatusBytes(const CQuoteRecord& incoming) { statusBytes = incoming.statusBytes; }
    virtual void AfterMerge(const CQuoteRecord& /*incoming*/) {}
    bool BeginsDay(const CQuoteRecord& incoming) const;
    void ApplyWithdrawals(const CQuoteRecord& incoming);
    void WidenRange(bool create); // high and low take the last price in
    void ChangeNumber(fields::Id id, double value);
    void ChangePrice(fields::Id id, const PriceField& price);
    void Withdraw(RowSet rows);

    // The forms.
    virtual void WriteCommaForm(VeskText&, const OutputOptions&) const {}
    virtual void WriteTextForm(VeskText&, const OutputOptions&) const {}
    virtual int MakeBinaryBlock(uint32_t /*outputFlags*/, std::span<uint8_t>, const OutputOptions&) const { return 0; }
    virtual bool HasShortForm() const { return false; }
    virtual void WriteShortForm(ShortWriter&, uint32_t /*outputFlags*/) const {}
    virtual void AppendParts(CLastRecType&, uint32_t /*outputFlags*/, const OutputOptions&) const {}
    void WriteShortGroups(ShortWriter& out, const ShortGroups& groups, uint32_t outputFlags) const;
    std::string ShortStatus(uint32_t outputFlags) const;
    void WriteStampAndTicks(VeskText& out, const OutputOptions& options) const;
    void WriteUpdateStamp(VeskText& out, const OutputOptions& options) const;
    MaybeNumber DelayedCode() const { return issue.delayedCode ? MaybeNumber(issue.delayedCode) : std::nullopt; }
    char LetterFor(const OutputOptions& options) const { return options.letter ? options.letter : Letter(); }

    const FieldTable& Table() const { return *m_table; }

private:
    void MoveTradeOutsideSession();
    void LoadField(int row, const TypedField& field);
    bool LoadCommonField(Cell cell, const TypedField& field);
    void SetPriceAt(int row, const PriceField& price);
    void SetNumberAt(int row, double value);
    void SetTextAt(int row, std::string_view text);
    MaybeNumber NumberAt(int row) const;
    std::string_view TextAt(int row) const;

    bool IsOfOtherContract(const CQuoteRecord& incoming) const;
    bool Differs(const CQuoteRecord& incoming) const;
    bool HasSameValue(int row, const CQuoteRecord& other) const;
    void CopyValues(const CQuoteRecord& incoming);
    void MergeBaseCode(const CQuoteRecord& incoming);
    void Keep(const TypedField& field);

    bool PassesThrough() const { return !m_received.empty() && (issue.source & (kFromLink | kFromShortRecord)); }
    bool AcceptsSource(const RecordStore& store, const CQuoteRecord* stored) const;
    void Stamp();
    CQuoteRecord* Store(RecordStore& store, CQuoteRecord* stored);
    Bytes BuildForm(OutputForms::Form form, const CQuoteRecord& update) const;
    int MakeTypedUpdate(const CQuoteRecord& update, uint32_t outputFlags, std::span<uint8_t> buffer) const;

    void AppendRows(CLastRecType& record, RowSet rows, uint32_t outputFlags, char letter) const;
    void AppendValue(CLastRecType& record, int row) const;
    void AppendCommonField(CLastRecType& record, int row, uint32_t outputFlags, char letter) const;
    void AppendWhole(CLastRecType& record, int id, FieldType type, double value) const;
    void AppendPrice(CLastRecType& record, int id, double price) const;
    void AppendKept(CLastRecType& record, std::span<const uint8_t> kept) const;
    CLastRecType MakeTyped(uint32_t outputFlags, const OutputOptions& options) const;

    const FieldTable* m_table;
    RowSet m_present, m_changed;
    bool m_first = false; // the last update made the record, or passes without being stored
    std::vector<PriceField> m_prices;
    std::vector<double> m_numbers;
    std::vector<std::string> m_texts;
    std::vector<uint8_t> m_kept;         // typed fields as they came, without an end field
    std::span<const uint8_t> m_received; // of an incoming record: the typed record that it was loaded from
    mutable DerivedNames m_names;
    mutable uint32_t m_service = 0;
};

// A typed record as it is, or as a line of text, as the output flags say.
int WriteTypedForm(CLastRecType& record, uint32_t outputFlags, std::span<uint8_t> buffer);
// A flat block of the fields as they came; only what the account may not pass on is replaced.
int WriteReceivedFields(std::span<const uint8_t> fieldArea, std::span<uint8_t> buffer);
