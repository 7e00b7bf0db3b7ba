// The issue database: the newest record of every symbol that somebody wants, in one index for each kind. Owned by the application.
#pragma once
#include "daskel/db/KeyIndex.h"
#include "daskel/records/RecordStore.h"
#include "formats/records/FlatBlock.h"

#include <functional>

class CPing;

// What the data server tells besides quotes. The shell handles it.
class ServerNews {
public:
    virtual ~ServerNews() = default;
    virtual void OnServerRecord(char /*letter*/, std::span<const uint8_t> /*fieldArea*/) {}
    virtual void OnServerMessage(std::string_view /*name*/, const MessageRecord&) {}
    virtual void OnPing(const CPing&) {}
};

// A walk over the stored records of one kind, for lists and sweeps. It keeps a key, so records may come and go between its steps.
struct RecordWalk {
    enum class Options { ByMonth, BySeries };

    int kind = kStock;
    Options options = Options::BySeries;
    std::string prefix; // of the keys
    KeyCursor cursor;   // begins with the first key
    char strike = 0;    // the next one to try in the month at the cursor; 0 when that month is done
};

// What a client's options ask of an answer.
enum RequestFlags : uint32_t {
    kAskTypedStocks = 0x4,
    kAskTypedFutures = 0x10,
    kAskParts = 0x100,
    kAskOtherParts = 0x200,
    kAskExtended = 0x1000,
    kAskTypedFunds = 0x2000,
    kAskTypedIndices = 0x8000,
    kAskShort = 0x10000
};

class CND : public RecordStore {
public:
    static constexpr int kBadBlock = -2;
    static constexpr size_t kLongestRecord = ::kLongestRecord;

    // Without an audience nobody wants anything, and nothing is stored.
    CND(const CDkTables& tables, const FeedState& feed, CRecDiag& counters);
    void SetAudience(RecordAudience* audience);
    void SetServerNews(ServerNews* news);

    // Loading. A block may be a flat block or one short record.
    int LoadFlatDB(std::span<const uint8_t> block, uint32_t source); // the bytes used; 0 for no known block, or kBadBlock
    bool LoadGroup(const RecordGroup& group, uint32_t source);       // false: it breaks a limit
    void HandleTypedRecord(std::span<const uint8_t> fieldArea, uint32_t source);
    bool InsertRecord(std::string_view symbol, std::span<const uint8_t> record, uint16_t recordType, uint32_t source);
    bool LoadShortRecord(std::span<const uint8_t> record);
    void SetTimebase(int64_t time) { m_timebase = time; } // short records count their seconds from it

    // The record of that kind into which updates are loaded, reset. It is good until the next call for the same kind.
    CDBBase& Scratch(int kind, uint32_t source) override;
    CDBBase* Upsert(const CDBBase& incoming) override;
    CDBBase* Insert(std::unique_ptr<CDBBase> record) override;
    void CountChange(int kind, int change) override;
    bool RemoveRecord(std::string_view symbol, int kind) override;

    CDBBase* FindKey(std::string_view key, int kind) const override { return Index(kind).Find(key); }
    // A stock or option with a regional letter or a strike code is found under the record that holds it.
    CDBBase* FindRecord(std::string_view symbol, int kind) const override;
    CQuoteRecord* FindQuote(std::string_view symbol) const override; // the regional one, the series, a forward's contract
    CDBBase* NextRecord(RecordWalk& walk) const;                     // none at the end
    const CABS& Index(int kind) const;                               // an empty one for a kind that is not stored
    int Count(int kind) const;                                       // options count by series, the program's own indices not at all
    int TotalCount() const;
    std::string GetForwardTextBySymbol(std::string_view forward) const;    // the contract that it stands for
    std::string GetForwardSymbolBySymbol(std::string_view contract) const; // the forward that stands for it
    std::vector<std::string> GetChainMonths(std::string_view chain, bool withYear) const;

    // Answers. Both give the length of one flat block or short record; 0 when there is none or it does not fit.
    static int MakeBinaryRecord(const CDBBase& record, std::span<uint8_t> buffer, uint32_t requestFlags, OutputOptions options = {});
    int AnswerSymbolRequest(std::string_view request, std::span<uint8_t> buffer, uint32_t requestFlags,
                            const std::function<bool(const CDBBase&)>& mayGet = {}) const;
    MessageRecord FeedStatus() const; // as clients are told

    int AdjustTimerStep(bool dataSeen);
    int TimerStep() const { return m_timerStep; }

private:
    struct Shelf {
        CABS index;
        std::unique_ptr<CDBBase> scratch;
        int count = 0;
    };
    static constexpr int kLeastTimerStep = 50;

    Shelf* ShelfOf(int kind);
    const Shelf* ShelfOf(int kind) const;
    int KindOnShelf(std::string_view symbol, int kind) const; // of the record under that name, which tells `kind`
    void Apply(CDBBase& record, UpdateMode mode = UpdateMode::Store);
    bool LoadExpandedRecord(std::span<const uint8_t> block);

    std::vector<Shelf> m_shelves; // in the order of the kinds' rows
    ServerNews* m_news;
    int64_t m_timebase = 0;
    int m_timerStep = kLeastTimerStep;
};
