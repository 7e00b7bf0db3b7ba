// The book behind a depth window: it owns the symbol's two sets, notes what they tell, and has the rows ready after the next Sort.
#pragma once
#include "client/include/LevelIISet.h"
#include "client/include/SnapshotSet.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/depth/DepthSide.h"

class LevelIISetSorter : private ILevelIISetSink, private ISSSetSink {
public:
    enum class News { Rows, Symbol }; // Sort has work to do; title and expression may be others too

    LevelIISetSorter(bool regionals, std::function<void(News)> listener) : m_regionals(regionals), m_listener(std::move(listener)) {}
    ~LevelIISetSorter() override { DeleteSets(); }
    LevelIISetSorter(const LevelIISetSorter&) = delete;
    LevelIISetSorter& operator=(const LevelIISetSorter&) = delete;

    // The symbol is kept also when the client library gives no sets; a contract that is over gets none.
    bool Open(const std::string& symbol, int32_t storedLastDay = 0);
    bool IsOpen() const { return m_book && m_quote; }
    bool IsKnown() const { return IsOpen() && m_quote->GetSymbolStatus() == SymbolStatus::Known; }
    bool IsNotFound() const { return IsOpen() && m_quote->GetSymbolStatus() == SymbolStatus::NotFound; }
    LevelIISet* GetSet() const { return m_book; }
    const std::string& Symbol() const { return m_symbol; }
    std::string GetExpr(bool full = false) const;
    std::string GetTitle() const;
    int32_t StoredLastDay() const { return m_lastDay.Stored(); }
    bool HasExpired() const { return m_lastDay.IsOver(); }
    std::string WhyEmpty() const; // "" while there are rows, or the first ones are about to come

    void Sort(const DepthSettings& settings);
    const DepthSide& Side(BookSide side) const { return m_sides[side]; }

    // All three take effect with the next Sort.
    void ForgetTexts();
    void StaleAll() { m_staleAll = true; }
    bool FollowTime(); // every second; true when marks have ended, or times may have got their dates

private:
    void OnChange(LevelIISet* set, int code, int side, int32_t position, int32_t flags) override;
    void OnUpdate(SnapshotSet* set, uint8_t count, const uint8_t* ids) override;
    void DeleteSets();

    const bool m_regionals;
    const std::function<void(News)> m_listener;
    std::string m_symbol;
    LevelIISet* m_book = nullptr;
    SnapshotSet* m_quote = nullptr;
    uint64_t m_openedTick = 0;
    LastDay m_lastDay;
    PerSide<DepthSide> m_sides{DepthSide(BookSide::Bid), DepthSide(BookSide::Ask)};
    PerSide<bool> m_unread;
    uint32_t m_minute = 0; // in which the texts were last looked through
    bool m_textsOutdated = false, m_staleAll = false;
    bool m_quoteIsNewer = false; // than the book
};
