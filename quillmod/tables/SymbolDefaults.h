// Everything about instruments and markets that does not come from a feed. One collection in the process, owned by the environment; it
// reads its table files at the start and, when watching, again when they change. Any thread may ask.
#pragma once
#include "platform/core/include/Threads.h"
#include "quillmod/tables/MarketTables.h"
#include "quillmod/tables/SplitTable.h"
#include "quillmod/tables/SummerTime.h"
#include "quillmod/tables/SymbolSpec.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class SessionManager;
class TableFileWatcher;
class CSOLSymbolDefaultCollection;

// The market tables of the running library. Without one, an empty collection that answers the defaults.
CSOLSymbolDefaultCollection& SymbolDefaults();
void UseSymbolDefaults(CSOLSymbolDefaultCollection* tables); // null: the library ends; for the environment only

class CSOLSymbolDefaultCollection {
public:
    CSOLSymbolDefaultCollection();
    CSOLSymbolDefaultCollection(const CSOLSymbolDefaultCollection&) = delete;
    CSOLSymbolDefaultCollection& operator=(const CSOLSymbolDefaultCollection&) = delete;
    ~CSOLSymbolDefaultCollection();

    bool Load(bool watchTables, int watcherDelaySeconds, bool skipSessions); // false without Specs.tab or calendars.tab

    // Pointers and texts that these hand out stay valid as long as the collection, also when a table is read again.
    const SymbolSpec* FindSpecEntry(std::string_view symbol); // null when no specification matches
    std::optional<SymbolSpec> FindSpec(std::string_view symbol);

    // Offsets are minutes to add to UTC.
    int GetExchangeOffset(std::string_view exchange);                 // now; 0 when unknown
    int GetExchangeOffsetAt(int32_t time, std::string_view exchange); // -1 when unknown
    int HasNoSummerTimeRule(std::string_view exchange);
    int GetZoneSummerTimeShift(int32_t time, std::string_view zone);
    bool IsSummerTimeAt(int32_t time, std::string_view exchange);
    bool IsSummerTimeForSymbol(int32_t time, std::string_view symbol);

    const ExchangeSpec* GetExchange(std::string_view name);
    const TimeZoneSpec* GetTimeZone(std::string_view name);
    const ICalendar* GetCalendar(std::string_view name);
    // Exchanges by index: "" and -1 for index -1, null and 0 past the end.
    int GetExchangeCount();
    int GetExchangeIndex(std::string_view name);
    const char* GetExchangeName(int index, bool declaredOnly);
    const char* GetExchangeDescription(int index);
    const char* GetExchangeTimeZoneName(int index);
    const char* GetExchangeCalendarName(int index);
    const char* GetExchangeExtra(int index);
    int GetExchangeDelay(int index);
    void GetExchangeZone(int index, int32_t& offset, int32_t& summerTime);
    const ICalendar* GetExchangeCalendarByName(std::string_view exchange);

    bool GetTsxBrokerName(int32_t number, std::string& out);
    std::string GetMontageActualExchanges(std::string_view virtualExchange);
    bool IsMontageSourceInLots(std::string_view source);
    int GetRtDelCodeFirst(std::string_view code); // both: 0 when unknown
    int GetRtDelCodeSecond(std::string_view code);
    std::unique_ptr<InternalSymbolSplitContainer> CreateSplitContainer(std::string_view symbol);

    // By symbol; without a specification each has its fixed answer.
    const char* GetTimeZoneName(std::string_view symbol); // the exchange that GetExchangeOffsetAt wants; ""
    void GetSpecSessionTimes(std::string_view symbol, int32_t& startHour, int32_t& startMinute, int32_t& endHour, int32_t& endMinute,
                             int session, int side);
    void GetSpecSessionDetails(std::string_view symbol, int32_t& startHour, int32_t& startMinute, int32_t& endHour, int32_t& endMinute,
                               int32_t& length, DaySet& days, int session, int side);
    int GetSessionCount(std::string_view symbol);
    double GetMinimumTick(std::string_view symbol);
    double GetMinimumTickValue(std::string_view symbol);
    std::string FormatSymbolPrice(std::string_view symbol, double price, int baseCode, const PriceFormatOptions& options);
    std::string GetPriceFormatText(std::string_view symbol);
    std::string GetSpecDescription(std::string_view symbol);
    std::string GetIndexDescription(std::string_view symbol);
    int GetSymbolPriceFormatIndex(std::string_view symbol);
    void GetSymbolExchangeOffsets(std::string_view symbol, int32_t& offset, int32_t& noSummerTime);
    int GetSymbolExchangeOffsetAt(int32_t time, std::string_view symbol); // 0 without a specification, -1 when the tables don't know
    const ICalendar* GetSymbolCalendar(std::string_view symbol);

private:
    struct TextHash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    template <class T> using TextMap = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;

    // All that one reading of Specs.tab makes, with the answers found in it since. What has been handed out of it is never changed in
    // place.
    struct Specs {
        std::vector<SymbolSpecClass> classes; // the first that matches wins
        TextMap<SymbolSpec> instruments;      // win over classes
        TextMap<TimeZoneSpec> timeZones;
        std::vector<std::shared_ptr<const ExchangeSpec>> exchanges; // in the order of their numbers
        TextMap<size_t> exchangeNumbers;
        TextMap<const SymbolSpec*> matches;
    };
    struct Table; // a row for each file: its name, its reader and what is read again with it
    static const Table kTables[12];

    bool LoadAllTables(bool watchTables, int watcherDelaySeconds);
    void Reload(const Table& table, const std::string& path);
    std::string FindTableFile(const char* fileName, std::string& text) const; // "" when nowhere
    // Each reader answers the path that it read, "" when there was none.
    std::string LoadSummerTimeRules();
    std::string LoadExchangeMap();
    std::string LoadSpecs();
    std::string LoadCalendars();
    std::string LoadSessions();
    std::string LoadDelayPeriods();
    std::string LoadServices();
    std::string LoadIndices();
    std::string LoadSplitAdjustments();
    std::string LoadMiscTables();
    std::string LoadTsxBrokerNames();
    std::string LoadRtDelCodes();

    using SpecFields = std::array<std::string_view, 16>;
    void AddClass(const std::string& line, const SpecFields& fields);
    void AddInstrument(const std::string& line, const SpecFields& fields);
    void AddTimeZone(const std::string& line, const SpecFields& fields);
    void AddExchange(const std::string& line, const SpecFields& fields);
    void ApplySessionGroup(const std::string& group, SymbolSpec& spec);
    ExchangeSpec CopyExchange(std::string_view name); // a new one when there is none
    void PutExchange(ExchangeSpec exchange);
    const ExchangeSpec* ExchangeAt(int index) const;
    const char* ExchangeText(int index, std::string ExchangeSpec::*text);
    const ExchangeZone* FindZone(std::string_view exchange) const;
    const SummerTimeRule* FindRule(const ExchangeZone& zone) const;
    bool HasZones() const { return !m_zonesByExchange.empty() && !m_summerTimeRules.empty(); }

    CCriticalSection m_section; // re-entrant, over all tables
    std::string m_filePath, m_dataPath;
    std::shared_ptr<Specs> m_specs = std::make_shared<Specs>();
    std::unordered_set<std::string, TextHash, std::equal_to<>> m_unmatched; // stay so for the life of the collection
    TextMap<std::shared_ptr<const CSOLSpecCalendar>> m_calendars;
    std::vector<std::shared_ptr<const void>> m_replaced; // old tables, since their texts and pointers are out
    SummerTimeRules m_summerTimeRules;
    ExchangeZones m_zonesByExchange, m_zonesByTimeZone;
    std::unique_ptr<SessionManager> m_sessionManager;
    IndexTable m_indices;
    SplitMap m_splits;
    std::map<int32_t, std::string> m_tsxBrokers;
    std::map<std::string, std::string, std::less<>> m_montageExchanges;
    std::set<std::string, std::less<>> m_sourcesInLots;
    RtDelCodes m_rtDelCodes;
    bool m_skipSessions = false, m_loaded = false;
    std::vector<std::unique_ptr<TableFileWatcher>> m_watchers;
};
