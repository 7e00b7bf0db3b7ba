#include "ravolt/alerts/AlarmManager.h"

#include "client/include/ArkwellClient.h"
#include "client/include/QuoteAge.h"
#include "outside/mail/Mail.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "ravolt/alerts/AlarmFile.h"
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/alerts/NextExtreme.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/SplitSince.h"

#include <cmath>

struct CAlarmManager::Symbol : CAlarmSymbol {
    std::unique_ptr<AlarmQuote> quote; // while an alert is pending, if the client library gives one
    bool lacksQuote = false;
    bool hasTitle = false;          // the real one, not a notice of the lookup
    bool knowsContract = false;     // its quote has told which one the symbol names
    ETime followedOn;               // the day for which its alerts have been looked through
    std::set<AlarmId> awaitExtreme; // or have just been set
    bool NamesPosition() const { return ::NamesPosition(m_strExpr); }
};

static CAlarmManager* s_manager = nullptr;
CAlarmManager* AlarmManager() { return s_manager; }

CAlarmManager::CAlarmManager(std::string path) : m_path(std::move(path)) { s_manager = this; }

CAlarmManager::~CAlarmManager() {
    if (s_manager == this) s_manager = nullptr;
}

// ---- The file

// The days are the user's: New York's ends in the middle of Tokyo's session.
static uint32_t DayOf(ETime time) { return ToDisplayTime(time).GetValue() / ETime::kDay; }

// What has fired stays until the user has seen it and its mail is on the way.
static bool HasExpired(const CAlarm& alarm, uint32_t today) {
    if (alarm.m_state == AlarmState::kFired || !alarm.m_strOwedMail.empty()) return false;
    const int64_t keptDays = Prefs().m_alertState[alarm.IsPending() ? kKeepPendingDays : kKeepTriggeredDays];
    const ETime since = alarm.IsPending() ? alarm.m_tCreated : alarm.m_tTriggered;
    return keptDays > 0 && DayOf(since) + keptDays <= today;
}

bool CAlarmManager::Load() {
    StoredAlarms stored = ReadAlarmFile(m_path);
    const uint32_t today = DayOf(pArkwellClient->GetServerETime());
    bool deletes = false; // they would come back with another setting
    for (StoredAlarmSymbol& entry : stored.symbols) {
        deletes |= std::erase_if(entry.alarms, [&](const CAlarm& alarm) { return HasExpired(alarm, today); }) > 0;
        if (entry.alarms.empty()) continue;
        Symbol& symbol = SymbolFor(entry.expression);
        if (!entry.title.empty()) symbol.m_strTitle = entry.title;
        if (!entry.contract.empty()) symbol.m_strContract = entry.contract;
        for (CAlarm& alarm : entry.alarms) Insert(symbol, std::move(alarm));
    }
    if (stored.damaged && CopyFile(m_path, BackupPath()) != kFileOk) (void)RenameFile(m_path, BackupPath()); // unreadable, or no room

    m_firedSinceSave = !m_fired.empty() || !m_owingMail.empty();
    if (stored.damaged || deletes || m_firedSinceSave) SaveSoon();
    for (auto& [key, symbol] : m_symbols) Resume(*symbol);
    return !stored.damaged;
}

void CAlarmManager::SaveSoon() {
    m_modified = true;
    if (std::exchange(m_saveDue, true)) return;
    PostFunction([alive = std::weak_ptr(m_alive)] {
        const auto self = alive.lock();
        if (self && (*self)->m_saveDue) (*self)->Save();
    });
}

void CAlarmManager::Save() {
    m_saveDue = false;
    m_modified = m_saveFailed = !WriteAlarmFile(m_path, Symbols());
    const bool fired = std::exchange(m_firedSinceSave, false);
    for (AlarmObserver* observer : std::vector(m_observers))
        if (std::ranges::count(m_observers, observer)) observer->OnAlarmsSaved(fired);
}

void CAlarmManager::RetryWhatFailed() {
    if (m_modified) SaveSoon();
    for (auto& [key, symbol] : m_symbols)
        if (symbol->lacksQuote) Resume(*symbol);
}

// A minute after midnight the client library has the new day's splits.
static ETime DayOfSplits() { return ETime(pArkwellClient->GetServerETime() - ETime::kMinute).GetDate(); }

void CAlarmManager::FollowDay() {
    if (const ETime day = DayOfSplits(); std::exchange(m_marketDay, day) == day) return;
    for (auto& [key, symbol] : m_symbols)
        if (Follow(*symbol)) Watch(*symbol);
}

// ---- What there is

std::pair<CAlarmManager::Symbol*, CAlarm*> CAlarmManager::Locate(AlarmId id) const {
    const auto found = m_symbolOf.find(id);
    if (found == m_symbolOf.end()) return {};
    return {found->second, &found->second->m_alarms.at(id)};
}

const CAlarm* CAlarmManager::Find(AlarmId id) const { return Locate(id).second; }
const CAlarmSymbol* CAlarmManager::SymbolOf(AlarmId id) const { return Locate(id).first; }

std::vector<const CAlarmSymbol*> CAlarmManager::Symbols() const {
    std::vector<const CAlarmSymbol*> symbols;
    for (const auto& [key, symbol] : m_symbols) symbols.push_back(symbol.get());
    return symbols;
}

std::vector<AlarmId> CAlarmManager::Select(bool pending) const {
    std::vector<AlarmId> ids;
    for (const auto& [key, symbol] : m_symbols)
        for (const auto& [id, alarm] : symbol->m_alarms)
            if (alarm.IsPending() == pending) ids.push_back(id);
    return ids;
}

uint8_t CAlarmManager::PriceTypeOf(AlarmId id) const {
    const auto [symbol, alarm] = Locate(id);
    if (!alarm) return kPriceUndefined;
    const bool asksQuote = alarm->m_nPriceType == kPriceUndefined && symbol->quote;
    return asksQuote ? symbol->quote->Set()->GetPriceType(alarm->m_nField) : alarm->m_nPriceType;
}

bool CAlarmManager::AllDeliverBy(AlarmEvent event) const {
    return std::ranges::all_of(m_symbolOf, [&](const auto& entry) { return Find(entry.first)->Delivers(event); });
}

// ---- Changes

CAlarmManager::Symbol& CAlarmManager::SymbolFor(const std::string& expression) {
    std::unique_ptr<Symbol>& symbol = m_symbols[Upper(expression)];
    if (!symbol) symbol = std::make_unique<Symbol>(CAlarmSymbol{expression});
    return *symbol;
}

CAlarm& CAlarmManager::Insert(Symbol& symbol, CAlarm alarm) {
    const AlarmId id = alarm.m_id = ++m_lastId;
    m_symbolOf[id] = &symbol;
    if (alarm.m_state == AlarmState::kFired) m_fired.insert(id);
    if (!alarm.m_strOwedMail.empty()) m_owingMail.insert(id);
    symbol.awaitExtreme.insert(id);
    return symbol.m_alarms[id] = std::move(alarm);
}

static void Arm(CAlarm& alarm) {
    alarm.m_state = AlarmState::kPending;
    alarm.m_tCreated = pArkwellClient->GetServerETime();
    alarm.m_tTriggered = 0;
    alarm.m_dwTriggerValue = 0;
    alarm.m_awaitsOtherSide = false;
    alarm.m_awaitedExtreme = AwaitedExtreme::kAny;
    alarm.m_strOwedMail.clear();
}

AlarmId CAlarmManager::AddAlarm(const std::string& expression, CAlarm alarm) {
    Symbol& symbol = SymbolFor(expression);
    JudgeReadings(symbol); // what has arrived so far is not for the new one
    Arm(alarm);
    CAlarm& added = Insert(symbol, std::move(alarm));
    Watch(symbol);
    NoteExtreme(added, symbol.m_strExpr, symbol.quote.get());
    Changed(added);
    return added.m_id;
}

void CAlarmManager::Rearm(const CAlarm& edited) {
    const auto [symbol, alarm] = Locate(edited.m_id);
    if (!alarm) return;
    CAlarm armed = edited;
    const bool wasPending = alarm->IsPending();
    JudgeReadings(*symbol);
    if (wasPending && !alarm->IsPending()) return void(AddAlarm(symbol->m_strExpr, armed)); // the old one has fired this moment
    Arm(armed);
    if (armed.WaitsForTheSameAs(*alarm)) armed.m_awaitsOtherSide = alarm->m_awaitsOtherSide; // a new comment doesn't set it off
    TakeOverExtreme(armed, *alarm, symbol->quote.get());
    *alarm = std::move(armed);
    Watch(*symbol);
    NoteExtreme(*alarm, symbol->m_strExpr, symbol->quote.get());
    symbol->awaitExtreme.insert(alarm->m_id);
    Changed(*alarm);
}

void CAlarmManager::SetDelivery(const CAlarm& edited) {
    CAlarm* alarm = Locate(edited.m_id).second;
    if (!alarm) return;
    alarm->m_dwEvent = edited.m_dwEvent;
    for (const auto text : {&CAlarm::m_strSound, &CAlarm::m_strComment, &CAlarm::m_strEmailMemo}) alarm->*text = edited.*text;
    Changed(*alarm);
}

void CAlarmManager::Trigger(AlarmId id) {
    const auto [symbol, alarm] = Locate(id);
    if (!alarm) return;
    JudgeReadings(*symbol);
    if (alarm->MayFire()) {
        alarm->m_bTriggerOnNextUpdate = true;
        alarm->m_awaitsOtherSide = false;
        if (const auto value = symbol->quote ? symbol->quote->Set()->GetExactValue(alarm->m_nField) : std::nullopt)
            Fire(*alarm, *value);
        else
            Changed(*alarm);
    }
    Watch(*symbol);
}

void CAlarmManager::MarkMailQueued(AlarmId id) {
    if (CAlarm* alarm = Locate(id).second) {
        alarm->m_strOwedMail.clear();
        Changed(*alarm);
    }
}

void CAlarmManager::MarkSeen(AlarmId id) {
    if (CAlarm* alarm = Locate(id).second; alarm && alarm->m_state == AlarmState::kFired) {
        alarm->m_state = AlarmState::kSeen;
        Changed(*alarm);
    }
}

void CAlarmManager::DeleteAllPending() { DeleteAlarms(Select(true)); }

void CAlarmManager::DeleteAlarms(const std::vector<AlarmId>& ids) {
    std::set<Symbol*> touched;
    for (const AlarmId id : ids) {
        Symbol* symbol = Locate(id).first;
        if (!symbol) continue;
        touched.insert(symbol);
        symbol->m_alarms.erase(id);
        m_symbolOf.erase(id);
        m_fired.erase(id);
        m_owingMail.erase(id);
        Tell(id);
    }
    for (Symbol* symbol : touched)
        if (symbol->m_alarms.empty())
            m_symbols.erase(Upper(symbol->m_strExpr));
        else
            Watch(*symbol);
}

void CAlarmManager::DeliverAllBy(AlarmEvent event) {
    for (auto& [key, symbol] : m_symbols)
        for (auto& [id, alarm] : symbol->m_alarms) alarm.SetDelivery(event, true);
    SaveSoon();
}

void CAlarmManager::RenameWorkspace(const std::string& old, const std::string& name) {
    for (auto& [key, symbol] : m_symbols)
        for (auto& [id, alarm] : symbol->m_alarms)
            if (CompareNoCase(alarm.m_strWorkspace, old) == 0) alarm.m_strWorkspace = name;
    SaveSoon();
}

void CAlarmManager::Changed(const CAlarm& alarm) {
    const auto keepIn = [&](std::set<AlarmId>& ids, bool belongs) { belongs ? void(ids.insert(alarm.m_id)) : void(ids.erase(alarm.m_id)); };
    keepIn(m_fired, alarm.m_state == AlarmState::kFired);
    keepIn(m_owingMail, !alarm.m_strOwedMail.empty());
    Tell(alarm.m_id);
}

void CAlarmManager::Tell(AlarmId id) {
    SaveSoon();
    for (AlarmObserver* observer : m_observers) observer->OnAlarmChanged(id);
}

// ---- Quotes

// For each field the range of values in which none of its alerts fires.
static std::vector<FieldWatch> WatchesOf(const CAlarmSymbol& symbol) {
    std::vector<FieldWatch> watches;
    for (const auto& [id, alarm] : symbol.m_alarms) {
        if (!alarm.MayFire()) continue;
        const auto known = std::ranges::find(watches, alarm.m_nField, &FieldWatch::id);
        FieldWatch& watch = known != watches.end() ? *known : watches.emplace_back(FieldWatch{alarm.m_nField});
        if (alarm.m_bTriggerOnNextUpdate) watch.high = -INFINITY;
        const double target = alarm.Target();
        if (alarm.m_awaitsOtherSide && alarm.m_nCondition == kAtOrAbove)
            watch.low = std::max(watch.low, std::nextafter(target, -INFINITY));
        else if (alarm.m_awaitsOtherSide)
            watch.high = std::min(watch.high, std::nextafter(target, INFINITY));
        else if (alarm.m_nCondition == kAtOrAbove)
            watch.high = std::min(watch.high, target);
        else if (alarm.m_nCondition == kAtOrBelow)
            watch.low = std::max(watch.low, target);
    }
    return watches;
}

void CAlarmManager::Watch(Symbol& symbol) {
    if (!WatchesOf(symbol).empty() && !symbol.quote) {
        symbol.quote = std::make_unique<AlarmQuote>(symbol.m_strExpr, [this, &symbol] { OnQuote(symbol); });
        symbol.knowsContract = symbol.hasTitle = false;
    }
    Follow(symbol);
    std::vector<FieldWatch> watches = WatchesOf(symbol);
    symbol.lacksQuote = !watches.empty() && !symbol.quote->Set();
    if (watches.empty() || symbol.lacksQuote) return symbol.quote.reset();
    symbol.quote->Set()->Watch(std::move(watches));
    RefreshTitle(symbol);
}

// After a time without a quote. One that a window has open already is its first quote.
void CAlarmManager::Resume(Symbol& symbol) {
    Watch(symbol);
    if (!symbol.quote) return;
    std::vector<FieldReading> present;
    for (const FieldWatch& watch : WatchesOf(symbol))
        if (const auto value = symbol.quote->Set()->GetExactValue(watch.id); value && !IsFromEarlierDay(*symbol.quote->Set(), watch.id))
            present.push_back({watch.id, *value});
    if (Judge(symbol, present)) Watch(symbol);
}

// Only those that await one: all of a symbol's alerts would be too many for each quote.
void CAlarmManager::FollowExtremes(Symbol& symbol) {
    std::erase_if(symbol.awaitExtreme, [&](AlarmId id) {
        const auto found = symbol.m_alarms.find(id);
        if (found == symbol.m_alarms.end()) return true;
        if (FollowExtreme(found->second, symbol.m_strExpr, *symbol.quote)) SaveSoon();
        return found->second.m_awaitedExtreme == AwaitedExtreme::kAny;
    });
}

void CAlarmManager::OnQuote(Symbol& symbol) {
    RefreshTitle(symbol);
    const bool followed = FollowIfDue(symbol); // a split changes the targets first
    if (JudgeReadings(symbol) || followed) Watch(symbol);
}

void CAlarmManager::RefreshTitle(Symbol& symbol) {
    const bool isFollowed = IsFollowed(symbol.quote->Set());
    bool changed = std::exchange(symbol.m_isFollowed, isFollowed) != isFollowed;
    if (!symbol.hasTitle || symbol.NamesPosition()) {
        symbol.hasTitle = symbol.quote->IsKnown();
        const std::string title = symbol.quote->Title();
        changed |= std::exchange(symbol.m_strTitle, title) != title;
    }
    if (changed)
        for (AlarmObserver* observer : m_observers) observer->OnTitleChanged(symbol);
    if (symbol.hasTitle && symbol.NamesPosition()) FollowContract(symbol);
}

// An alert compares the prices of one contract: that the next one is dearer is no rise.
void CAlarmManager::FollowContract(Symbol& symbol) {
    const std::string before = std::exchange(symbol.m_strContract, symbol.m_strTitle);
    if (before == symbol.m_strContract) return;
    SaveSoon(); // it may roll while the program is off
    if (before.empty()) return;
    for (auto& [id, alarm] : symbol.m_alarms) {
        const auto value = symbol.quote->Set()->GetExactValue(alarm.m_nField);
        alarm.m_awaitsOtherSide = alarm.IsPending() && !alarm.m_bTriggerOnNextUpdate && (!value || alarm.IsReachedBy(*value));
    }
    symbol.quote->Set()->Watch(WatchesOf(symbol));
}

// Contracts end and stocks are split from one day to the next. True when an alert has changed by that.
bool CAlarmManager::Follow(Symbol& symbol) {
    symbol.followedOn = pArkwellClient->GetServerETime().GetDate();
    symbol.knowsContract = symbol.quote && symbol.quote->Set() && symbol.quote->IsKnown();
    const bool ended = EndWithContract(symbol), split = FollowSplits(symbol);
    return split || ended;
}

bool CAlarmManager::FollowIfDue(Symbol& symbol) {
    const bool isDue = !symbol.knowsContract || symbol.followedOn != pArkwellClient->GetServerETime().GetDate();
    return isDue && Follow(symbol);
}

// An alert ends with the contract that it was set for: next year's option has the same name. True when one has ended now.
bool CAlarmManager::EndWithContract(Symbol& symbol) {
    bool ended = false;
    for (auto& [id, alarm] : symbol.m_alarms) {
        if (alarm.m_isOver) continue;
        LastDay contract(alarm.m_lastDay);
        if (symbol.knowsContract) contract.Read(*symbol.quote->Set());
        if (std::exchange(alarm.m_lastDay, contract.Stored()) != contract.Stored()) SaveSoon();
        if (!contract.IsOver()) continue;
        ended = alarm.m_isOver = true;
        Changed(alarm);
    }
    return ended;
}

// On the morning after a split every target below the price would be reached, and none above it. True when one has changed.
bool CAlarmManager::FollowSplits(Symbol& symbol) {
    const ETime today = DayOfSplits();
    bool changed = false;
    for (auto& [id, alarm] : symbol.m_alarms) {
        if (!alarm.MayFire()) continue;
        if (alarm.m_countedOn == ETime()) {
            if (!symbol.knowsContract) continue; // an earlier version has kept no day
            const bool isOlder = alarm.m_tCreated < today && IsFromEarlierDay(*symbol.quote->Set(), alarm.m_nField);
            alarm.m_countedOn = isOlder ? ETime(today - ETime::kDay) : today;
            SaveSoon();
        }
        if (alarm.m_countedOn >= today) continue;
        const ETime before = std::exchange(alarm.m_countedOn, today);
        const SplitSince split(symbol.m_strExpr, before, today);
        if (split.shares == 1) continue;
        if (!split.optionOf.empty()) {
            alarm.m_lastDay = LastDay::On(before).Stored();
            alarm.m_isOver = changed = true;
            Changed(alarm);
            Frame().TellLater(Format("%s has been split, and %s names another option now.\nYour alert on it has ended. Please set it anew.",
                                     split.optionOf, GetSymbolWithoutPrefix(symbol.m_strExpr)));
        } else if (FollowsSplits(alarm.m_nField)) {
            const std::string old = alarm.TargetText(symbol.m_strExpr);
            for (uint32_t* price : {&alarm.m_dwTarget, &alarm.m_dwExtreme})
                *price = uint32_t(int32_t(std::llround(int32_t(*price) / split.shares)));
            Frame().TellLater(Format("%s has been split, and the target of your alert with it.\nBefore: %s %s %s\nNow: %s",
                                     symbol.m_strExpr, alarm.GetFieldName(), alarm.GetConditionText(), old,
                                     alarm.TargetText(symbol.m_strExpr)));
            Changed(alarm);
            changed = true;
        }
    }
    return changed;
}

bool CAlarmManager::JudgeReadings(Symbol& symbol) {
    if (!symbol.quote) return false;
    FollowExtremes(symbol);
    return Judge(symbol, symbol.quote->Set()->TakeReadings());
}

bool CAlarmManager::Judge(Symbol& symbol, const std::vector<FieldReading>& readings) {
    if (readings.empty()) return false;
    bool changed = FollowIfDue(symbol);
    const SnapshotSet& quote = *symbol.quote->Set();
    uint32_t isOpen;
    const bool isOver = quote.GetDWord(Snap::IsOpen, &isOpen) && !isOpen;
    for (auto& entry : symbol.m_alarms) {
        CAlarm& alarm = entry.second;
        if (!alarm.MayFire()) continue;
        const auto first = std::ranges::find_if(readings, [&](const FieldReading& reading) {
            if (reading.id != alarm.m_nField) return false;
            // After the close its values come again with trades from outside the session, and with each whole record.
            if (isOver && !alarm.m_bTriggerOnNextUpdate && WasKnownAt(quote, reading.id, alarm.m_tCreated)) return false;
            // On a split's morning the high of a year is still that of an old share.
            if (alarm.IsReachedBy(reading.value))
                if (const double value = InNewShares(reading.value, symbol.m_strExpr, quote, reading.id); alarm.IsReachedBy(value))
                    return !alarm.m_awaitsOtherSide && !IsOldExtreme(alarm, value, *symbol.quote);
            if (std::exchange(alarm.m_awaitsOtherSide, false)) {
                changed = true;
                SaveSoon();
            }
            return false;
        });
        if (first == readings.end()) continue;
        Fire(alarm, InNewShares(first->value, symbol.m_strExpr, *symbol.quote->Set(), first->id));
        changed = true;
    }
    return changed;
}

void CAlarmManager::Fire(CAlarm& alarm, double value) {
    alarm.m_state = AlarmState::kFired;
    alarm.m_bTriggerOnNextUpdate = false;
    alarm.m_tTriggered = pArkwellClient->GetServerETime();
    alarm.SetTriggerValue(value);
    if (alarm.Delivers(ALARM_EVENT_EMAIL)) alarm.m_strOwedMail = NewMailId();
    m_firedSinceSave = true;
    Changed(alarm);
}
