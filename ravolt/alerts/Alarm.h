// One alert, as a plain value. The manager keeps the alerts; everybody else holds their numbers or copies.
#pragma once
#include "ECommon/EPrice.h"
#include "client/include/SnapshotIds.h"

#include <map>

using AlarmId = uint32_t; // never used again within a run; 0 is none

// clang-format off
enum AlarmEvent : uint32_t { ALARM_EVENT_SOUND = 1, ALARM_EVENT_DIALOG = 2, ALARM_EVENT_EMAIL = 4, ALARM_EVENT_EXTRA = 8 }; // the last is only carried
enum AlarmCondition : int32_t { kAtOrAbove = 1, kAtOrBelow = 2 }; // any other never fires
// clang-format on
enum class AlarmState { kPending, kFired, kSeen };

// Which high fires an alert on it, or low: any that reaches the target, or only a new one, where the present one had reached it as the
// alert was set. Whether it had is not known before the first quote.
enum class AwaitedExtreme { kAny, kNext, kNotKnownYet };

struct CAlarm {
    AlarmId m_id = 0;
    AlarmState m_state = AlarmState::kPending;

    int16_t m_nField = Snap::Last;
    int32_t m_nCondition = 0;
    uint8_t m_nPriceType = kPriceUndefined; // of target and trigger value
    uint32_t m_dwTarget = 0;                // signed, unless the field is a count; of money thousands, as the quote has it
    bool m_bTriggerOnNextUpdate = false;    // the next value fires it, whatever it is
    bool m_awaitsOtherSide = false;         // of the target, where the next contract didn't begin or hasn't shown a price yet

    AwaitedExtreme m_awaitedExtreme = AwaitedExtreme::kAny;
    uint32_t m_dwExtreme = 0; // the high or low that doesn't fire it, as the target

    uint32_t m_dwEvent = 0; // of AlarmEvent
    std::string m_strSound; // empty: the default sound
    std::string m_strComment, m_strEmailMemo, m_strEmailRecipients, m_strWorkspace;

    int32_t m_lastDay = 0; // yyyymmdd, of the contract that it was set for; 0: that has none, or none is known yet
    bool m_isOver = false; // with that contract; by now the symbol names the next one

    ETime m_countedOn; // a day by whose shares its target counts; a later split changes it

    ETime m_tCreated, m_tTriggered;
    uint32_t m_dwTriggerValue = 0;
    std::string m_strOwedMail; // the id of its mail, from the firing until the mail queue has it

    static CAlarm WithDefaults(); // delivery and texts of the preferences

    bool IsPending() const { return m_state == AlarmState::kPending; }
    bool MayFire() const { return IsPending() && !m_isOver; }
    bool Delivers(AlarmEvent event) const { return m_dwEvent & event; }
    void SetDelivery(AlarmEvent event, bool on) { m_dwEvent = on ? m_dwEvent | event : m_dwEvent & ~event; }
    bool ShowsDialog() const { return Delivers(ALARM_EVENT_DIALOG) || !Delivers(ALARM_EVENT_EMAIL); }

    double Target() const;
    bool IsReachedBy(double value) const;
    bool WaitsForTheSameAs(const CAlarm& other) const;
    AlarmCondition SideOf(const std::string& typed, double present) const; // the one that still has to come true
    // False when it is no number of this field and price type. One between two prices is rounded to the condition's side.
    [[nodiscard]] bool SetTarget(const std::string& typed);
    uint32_t UnitsOf(double value) const; // as the target has them
    void SetTriggerValue(double value) { m_dwTriggerValue = UnitsOf(value); }
    bool WasTrial() const; // the user let it fire before its target was reached

    const char* GetFieldName() const;
    const char* GetConditionText() const;
    std::string TargetText(const std::string& symbol) const;
    std::string TriggerValueText(const std::string& symbol) const;
    bool HasFiredToday() const;          // in the displayed zone, as the next
    std::string TriggerTimeText() const; // empty before it has fired

    bool operator==(const CAlarm&) const = default;
};

// The alerts of one symbol, the oldest first.
struct CAlarmSymbol {
    std::string m_strExpr, m_strTitle;
    std::map<AlarmId, CAlarm> m_alarms;
    bool m_isFollowed = true;  // else its prices have stopped, and none of its alerts can fire
    std::string m_strContract; // the title of the one for which "ES 1!" stood when it was last known
};
