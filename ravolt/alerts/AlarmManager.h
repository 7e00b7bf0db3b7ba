// All alerts with their states. It watches the quotes, fires what is due, and saves every change at the end of the turn that made it.
// It knows no window. The main frame makes it at the first "Ready" and owns it.
#pragma once
#include "ravolt/alerts/Alarm.h"

#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

class AlarmQuote;
struct FieldReading;

// An observer changes no alert inside the first two calls.
class AlarmObserver {
public:
    virtual void OnAlarmChanged(AlarmId) {} // it has come, changed or gone
    virtual void OnTitleChanged(const CAlarmSymbol&) {}
    virtual void OnAlarmsSaved(bool /*fired*/) {} // or that has failed; `fired`: some did since the last call

protected:
    ~AlarmObserver() = default;
};

class CAlarmManager {
public:
    explicit CAlarmManager(std::string path);
    ~CAlarmManager();
    CAlarmManager(const CAlarmManager&) = delete;
    CAlarmManager& operator=(const CAlarmManager&) = delete;

    void AddObserver(AlarmObserver& observer) { m_observers.push_back(&observer); }
    void RemoveObserver(AlarmObserver& observer) { std::erase(m_observers, &observer); }

    // The file
    [[nodiscard]] bool Load(); // false for a damaged one, which is then kept as BackupPath()
    void Save();               // now, without waiting for the turn's end
    bool IsModified() const { return m_modified; }
    bool HasFailedToSave() const { return m_saveFailed; } // the last time
    const std::string& Path() const { return m_path; }
    std::string BackupPath() const { return m_path + "-bak"; }
    void RetryWhatFailed(); // saving, and symbols that got no quote
    void FollowDay();       // after the market's midnight alerts end with their contracts, and follow splits

    // What there is. Pointers hold until the next change.
    const CAlarm* Find(AlarmId id) const;
    const CAlarmSymbol* SymbolOf(AlarmId id) const;
    std::vector<const CAlarmSymbol*> Symbols() const;
    const std::set<AlarmId>& Fired() const { return m_fired; } // and not seen yet
    const std::set<AlarmId>& OwingMail() const { return m_owingMail; }
    uint8_t PriceTypeOf(AlarmId id) const; // its own, or while that is undefined that of its quote

    // Changes. The number of an alert that is gone does nothing.
    AlarmId AddAlarm(const std::string& expression, CAlarm alarm);
    void Rearm(const CAlarm& edited);       // it takes the place of the alert with its number, and is pending from now on
    void SetDelivery(const CAlarm& edited); // takes over only its delivery and texts
    void Trigger(AlarmId id);               // fires with the present value, or else the next one
    void MarkMailQueued(AlarmId id);
    void MarkSeen(AlarmId id);
    std::vector<AlarmId> Select(bool pending) const;
    void DeleteAlarms(const std::vector<AlarmId>& ids);
    void DeleteAllPending();

    bool AllDeliverBy(AlarmEvent event) const;
    void DeliverAllBy(AlarmEvent event);
    void RenameWorkspace(const std::string& old, const std::string& name); // alerts lead back to theirs

private:
    struct Symbol;

    Symbol& SymbolFor(const std::string& expression);
    CAlarm& Insert(Symbol& symbol, CAlarm alarm);
    std::pair<Symbol*, CAlarm*> Locate(AlarmId id) const;

    void Watch(Symbol& symbol);
    void Resume(Symbol& symbol);
    void OnQuote(Symbol& symbol);
    void RefreshTitle(Symbol& symbol);
    void FollowContract(Symbol& symbol);
    bool Follow(Symbol& symbol);
    bool FollowIfDue(Symbol& symbol);
    bool EndWithContract(Symbol& symbol);
    bool FollowSplits(Symbol& symbol);
    void FollowExtremes(Symbol& symbol);
    bool JudgeReadings(Symbol& symbol);
    bool Judge(Symbol& symbol, const std::vector<FieldReading>& readings);
    void Fire(CAlarm& alarm, double value);

    void Changed(const CAlarm& alarm);
    void Tell(AlarmId id);
    void SaveSoon();

    const std::string m_path;
    std::map<std::string, std::unique_ptr<Symbol>> m_symbols; // by their expressions in capitals
    std::unordered_map<AlarmId, Symbol*> m_symbolOf;
    std::set<AlarmId> m_fired, m_owingMail;
    AlarmId m_lastId = 0;
    ETime m_marketDay;

    std::vector<AlarmObserver*> m_observers;
    bool m_modified = false, m_saveDue = false, m_saveFailed = false, m_firedSinceSave = false;
    const std::shared_ptr<CAlarmManager*> m_alive = std::make_shared<CAlarmManager*>(this); // for what is posted
};

CAlarmManager* AlarmManager(); // null before the program is ready and after the frame's end
