// What every record knows of its updates: when they came, from where, and how the last trades moved.
#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string>

// Where an update came from.
enum UpdateSource : uint32_t {
    kFromProgram = 0,
    kFromFile = 1,
    kOnlyLoaded = 8,
    kAskChanged = 16, // only asks whether anything would change; also the answer "yes"
    kUnchanged = 32,
    kFromReceiverStatus = 64,
    kFromLink = 0x800,
    kFromNewsServer = 0x2000,
    kFromShortRecord = 0x4000
};

// Bits of a record's first status character.
enum StatusBit : uint8_t {
    kQuoteBit = 0x01, // with kRealTimeBit: a quote, else a trade
    kRealTimeBit = 0x02,
    kOpenBit = 0x04, // its rise begins a trading day
    kSettledBit = 0x08,
    kDownTickBit = 0x10,
    kTickDirectionBits = 0x30
};
constexpr bool IsTrade(uint8_t status) { return (status & (kRealTimeBit | kQuoteBit)) == kRealTimeBit; }

// The binary records in which these fields have a place.
enum class BinaryLayout { Issue = 1, IssueReal = 2, LongIssue = 3, LongIssueReal = 4, Fund = 5, FundReal = 6, Headline = 7, Gainer = 9 };

class CIssueRecord {
public:
    static constexpr uint32_t kDeliver = 0x40000000, kTraded = 0x20000000, kStampBits = 0xE0000000;

    CIssueRecord() { Reset(); }
    void Reset();

    void SetSource(uint32_t code) { source = code; }
    void SetTradeTime(int64_t time);
    void SetUpdateTime(int64_t time);
    void MergeStatus(const CIssueRecord& incoming);
    void StampUpdate(uint8_t statusByte, bool quote);
    void RecordTick(double oldPrice, double newPrice, bool counted, uint8_t statusByte, bool quote);
    void ClearTicks();
    std::string GetTickHistory() const { return {ticks.begin(), ticks.end()}; }
    char GetTickChar(size_t index) const; // "_" for a blank
    void SetTickHistory(std::string_view text);

    // The record must have the whole size of its layout. Its dates are UTC.
    void LoadBinary(std::span<const uint8_t> record, int offsetMinutes, BinaryLayout layout, uint32_t from);
    void FillBinary(std::span<uint8_t> record, int offsetMinutes, BinaryLayout layout) const;

    int64_t tradeTime = 0, updateTime = 0;
    bool tradeTimeSet = false, updateTimeSet = false;
    int32_t tickCount = 0;
    std::array<char, 4> ticks{}; // "+", "-" or a blank, the oldest first
    uint8_t delayedCode = 0;
    uint32_t source = kFromProgram;
    uint32_t status = kDeliver;

private:
    void MarkTrade();
    void MarkQuote();
};

// Second, minute, hour, day and month as bytes, and the year in 16 bits at its own place. Reading gives 0 for no valid date.
int64_t ReadDateParts(std::span<const uint8_t> record, size_t at, size_t yearAt);
void WriteDateParts(std::span<uint8_t> record, size_t at, size_t yearAt, int64_t time);
