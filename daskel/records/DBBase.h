// The base of all records, and by itself the entry of one subscribed symbol. A record belongs to the index that holds it.
#pragma once
#include "daskel/base/Kinds.h"
#include "daskel/records/IssueRecord.h"

#include <memory>
#include <string_view>

class CContMonths;
class RecordStore;

// They choose the form in which a record writes itself, tested in this order: comma, short, typed, binary; else the text form.
enum OutputFlags : uint32_t {
    kOutSeparator = 0x01,
    kOutDecimal = 0x02, // prices as decimals, not in units
    kOutValues = 0x04,
    kOutComma = 0x08,
    kOutBinary = 0x10, // with kOutTyped: the typed record itself, not its text
    kOutImage = 0x20,  // no update: the status tells of no trade or quote
    kOutTyped = 0x40,  // with kOutShort: all values, not only those that changed
    kOutChangedOnly = 0x80,
    kOutProcessed = 0x100,
    kOutParts = 0x200, // with the regional quotes of a stock, or all strikes of an option month
    kOutOtherParts = 0x400,
    kOutExtended = 0x1000,
    kOutShort = 0x2000
};

struct OutputOptions {
    char regional = 0; // the exchange of a regional quote; 0 and "*": the composite
    char strike = '*'; // one series of an option month; "*" and "@": all
    bool snapshot = false;
    bool extended = false;               // the typed form, where a kind has one that loses nothing
    const CContMonths* filter = nullptr; // of the strikes that go out together
    int offsetMinutes = 0;
    char letter = 0; // 0: the record's own
};

enum class UpdateMode { Deliver = 1, StoreForSockets = 2, Store = 3, Close = 5 };
enum UpdateResult : int { kUpdateIgnored = 0, kUpdateDone = 1, kUpdateChanges = 16, kUpdateChangesNothing = 32, kUpdateRefused = 0x20000 };

constexpr size_t kLongestRecord = 32768;

class CDBBase {
public:
    static constexpr uint32_t kStoredFlags = 0x60000000;

    CDBBase() = default;
    CDBBase(const CDBBase&) = default;
    CDBBase& operator=(const CDBBase&) = default;
    virtual ~CDBBase() = default;

    const std::string& GetSymbol() const { return m_symbol; }
    void SetSymbol(std::string_view symbol) { m_symbol = symbol; }

    virtual void Reset(); // all but symbol and kind
    virtual std::unique_ptr<CDBBase> Clone() const { return std::make_unique<CDBBase>(*this); }

    // A fresh record is loaded once, with its source set. The bytes of a typed record must outlive the Update that follows.
    virtual void LoadTyped(std::span<const uint8_t> /*fieldArea*/) {}
    virtual bool LoadBinary(std::span<const uint8_t> /*record*/, BinaryLayout) { return false; } // false: it is to be dropped
    // Merges it into the store when somebody wants it there, and tells the store's audience.
    virtual int Update(RecordStore&, UpdateMode) { return kUpdateIgnored; }

    // Of a stored record.
    virtual int Merge(const CDBBase& /*incoming*/) { return kUpdateDone; }
    virtual void NewDay() { issue.ClearTicks(); }
    virtual void Refresh(RecordStore&) {} // its subscribers get it again
    virtual char ExchangeLetter() const { return 0; }
    virtual int CountedAs() const { return 1; } // in the number of records of its kind

    // The bytes written; 0 when they do not fit or the record has no such form. A text is followed by a zero that is not counted.
    virtual int MakeVesk(uint32_t /*outputFlags*/, std::span<uint8_t> /*buffer*/, const OutputOptions& = {}) const { return 0; }
    virtual int MakeSaved(std::span<uint8_t> buffer) const; // its flat block for the database file

    CIssueRecord issue;
    uint32_t flags = 0;
    SymbolKind kind = kStock;
    std::array<int32_t, 5> values{}; // of its user's own meaning

private:
    std::string m_symbol;
};

// Begins a flat block of one named record of a fixed size and answers the record's place in it, zeroed; empty when it does not fit.
std::span<uint8_t> BuildFlatBlockHeader(uint16_t recordType, std::string_view name, size_t recordSize, std::span<uint8_t> buffer);
// The same with the record put in; answers the length of the block, or 0.
int BuildRecordBlock(uint16_t recordType, std::string_view name, std::span<const uint8_t> record, std::span<uint8_t> buffer);
int BlockLength(std::span<const uint8_t> block);
int CopyBlock(std::span<const uint8_t> block, std::span<uint8_t> buffer); // its length; 0 when it does not fit
