#include "ravolt/depth/LevelIISetSorter.h"

#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "client/include/LevelIIIds.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"

#include <algorithm>
#include <utility>

// ---- The sets

bool LevelIISetSorter::Open(const std::string& symbol, int32_t storedLastDay) {
    DeleteSets();
    m_symbol = symbol;
    m_sides = {DepthSide(BookSide::Bid), DepthSide(BookSide::Ask)};
    m_unread = {true, true};
    m_quoteIsNewer = false;
    m_lastDay = LastDay(storedLastDay);
    m_openedTick = TickCount64();
    if (symbol.empty() || IsFormula(symbol.c_str()) || HasExpired()) return false;
    m_book = m_regionals ? pArkwellClient->CreateRegionalsSet(symbol.c_str()) : pArkwellClient->CreateLevelIISet(symbol.c_str());
    if (m_book) m_quote = pArkwellClient->CreateSnapshotSet(symbol.c_str());
    if (!IsOpen()) return false;
    m_book->SetSink(this);
    m_quote->SetSink(this);
    m_book->Init();
    m_quote->Init();
    return true;
}

void LevelIISetSorter::DeleteSets() {
    if (m_quote) pArkwellClient->DeleteSnapshotSet(std::exchange(m_quote, nullptr));
    if (m_book) pArkwellClient->DeleteLevelIISet(std::exchange(m_book, nullptr));
}

std::string LevelIISetSorter::GetExpr(bool full) const {
    char text[DepthSettings::kLongestExpression + 1];
    return m_book && m_book->GetExpr(text, sizeof text, full, nullptr) ? text : m_symbol;
}

std::string LevelIISetSorter::GetTitle() const {
    if (!m_book && HasExpired()) return m_lastDay.Notice();
    char text[DepthSettings::kLongestExpression + 1];
    return m_book && m_book->GetTitle(text, sizeof text) ? text : m_symbol;
}

std::string LevelIISetSorter::WhyEmpty() const {
    constexpr uint64_t kPatienceMs = 1900;
    if (m_symbol.empty() || m_sides.bid.Count() || m_sides.ask.Count()) return "";
    const std::string hasNone = m_symbol + (m_regionals ? " has no regional quotes." : " has no order book.");
    if (!IsOpen() && IsFormula(m_symbol.c_str())) return hasNone;
    if (HasExpired()) return m_symbol + " has expired.";
    if (!Frame().IsReady()) return Format("Waiting for the data service to look up %s ...", m_symbol);
    const SymbolStatus status = IsOpen() ? m_quote->GetSymbolStatus() : SymbolStatus::NotFound;
    if (status == SymbolStatus::NotFound) return m_symbol + " not found.";
    if (status == SymbolStatus::LookingUp) return Format("Looking up %s ...", m_symbol);
    if (TickCount64() - m_openedTick < kPatienceMs) return "";
    if (!m_book->IsRequestPending()) return hasNone;
    return Format("Waiting for the %s of %s ...", m_regionals ? "regional quotes" : "order book", m_symbol);
}

// ---- What they tell

void LevelIISetSorter::OnChange(LevelIISet* set, int code, int side, int32_t position, int32_t) {
    m_quoteIsNewer = false;
    if (code == LevelII::kRow) {
        const BookSide changed = side == LevelII::kAsk ? BookSide::Ask : BookSide::Bid;
        const auto read = changed == BookSide::Bid ? &LevelIISet::GetBidRecDWord : &LevelIISet::GetAskRecDWord;
        if (uint32_t maker = 0; (set->*read)(position, LevelII::kId, &maker)) m_sides[changed].NoteChange(maker, GetTickCount());
        m_unread[changed] = true;
    } else {
        ForgetTexts(); // the names of makers may have come
    }
    m_listener(code == LevelII::kState ? News::Symbol : News::Rows);
}

void LevelIISetSorter::OnUpdate(SnapshotSet*, uint8_t count, const uint8_t* ids) {
    if (std::none_of(ids, ids + count, [](uint8_t id) { return id == Snap::BestBid || id == Snap::BestAsk; })) return;
    m_quoteIsNewer = true;
    if (Prefs().m_bStaling) m_listener(News::Rows);
}

void LevelIISetSorter::ForgetTexts() {
    m_textsOutdated = true;
    m_unread = {true, true};
}

bool LevelIISetSorter::FollowTime() {
    if (m_quote) m_lastDay.Read(*m_quote);
    const uint32_t minute = pArkwellClient->GetServerETime().GetValue() / ETime::kMinute;
    const bool agesTexts = std::exchange(m_minute, minute) != minute;
    if (agesTexts) ForgetTexts(); // after half a day a time is written with its date
    bool ended = false;
    for (const BookSide side : kBookSides) ended |= m_sides[side].ExpireChanges(GetTickCount());
    return ended || agesTexts;
}

// ---- The rows

void LevelIISetSorter::Sort(const DepthSettings& settings) {
    const bool staleAll = std::exchange(m_staleAll, false), staling = Prefs().m_bStaling && settings.showStaling;
    if (!IsOpen()) return;
    const std::string expression = GetExpr();
    StalingPass pass{.expression = expression, .staleAll = staleAll, .resort = Prefs().m_bSortStaledMMs != 0};
    if (staling && m_quoteIsNewer && Prefs().m_bAutoStaling) {
        m_quote->EnterRead();
        if (double bid = 0, ask = 0; m_quote->GetDouble(Snap::BestBid, &bid) && m_quote->GetDouble(Snap::BestAsk, &ask))
            pass.best = {bid, ask};
        m_quote->LeaveRead();
    }

    const std::optional<int> decimals = settings.forceDecimals ? std::optional(settings.decimals) : std::nullopt;
    m_book->EnterRead();
    for (const BookSide side : kBookSides) {
        if (m_textsOutdated) m_sides[side].ForgetRows();
        if (std::exchange(m_unread[side], false)) m_sides[side].Read(*m_book, expression, decimals);
        m_sides[side].Sort(settings.sortByTime, staling ? &pass : nullptr);
    }
    m_book->LeaveRead();
    m_textsOutdated = false;
}
