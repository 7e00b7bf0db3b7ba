#include "ravolt/alerts/Alarm.h"

#include "ECommon/ExactPrice.h"
#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotUnits.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedNumber.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/quotes/FieldText.h"

#include <algorithm>
#include <cmath>

namespace {

bool IsCount(const CAlarm& alarm) { return FindQuoteField(alarm.m_nField).format == FieldFormat::Count; }
int64_t Units(const CAlarm& alarm, uint32_t stored) { return int32_t(stored) < 0 && IsCount(alarm) ? int64_t(stored) : int32_t(stored); }

struct UnitRange {
    double lowest, highest;
};
UnitRange RangeOf(const CAlarm& alarm) { return IsCount(alarm) ? UnitRange{0, UINT32_MAX} : UnitRange{INT32_MIN, INT32_MAX}; }

// In full, or "443.50K", as the columns shorten it.
std::optional<double> ReadAmount(std::string typed) {
    constexpr std::pair<char, double> kSteps[] = {{'K', 1e3}, {'M', 1e6}, {'B', 1e9}};
    const auto step = std::ranges::find(kSteps, typed.empty() ? '\0' : ToUpper(typed.back()), &std::pair<char, double>::first);
    const bool isShortened = step != std::end(kSteps);
    if (isShortened) typed.pop_back();
    if (isShortened && MayMeanThousands(Trim(typed))) return {};
    const std::string digits = PlainNumber(Trim(typed), isShortened ? DesktopMarks() : NumberMarks::Whole).value_or("");
    return IsNumber(digits) ? std::optional(ParseDouble(digits) * (isShortened ? step->second : 1)) : std::nullopt;
}

// What lies between two prices is reached with the next one, and never before.
std::optional<int32_t> ReadLevel(const CAlarm& alarm, const std::string& typed) {
    const std::optional<int32_t> nearest = ReadPrice(typed, alarm.m_nPriceType);
    const std::optional<double> exact = nearest ? ReadExactPrice(typed, alarm.m_nPriceType) : std::nullopt;
    if (!exact) return nearest;
    const double rounded = ExactPrice(*nearest, alarm.m_nPriceType);
    if (alarm.m_nCondition == kAtOrAbove && rounded < *exact && *nearest < INT32_MAX) return *nearest + 1;
    if (alarm.m_nCondition == kAtOrBelow && rounded > *exact && *nearest > INT32_MIN) return *nearest - 1;
    return nearest;
}

std::optional<uint32_t> ReadTarget(const CAlarm& alarm, const std::string& typed) {
    const std::optional<int32_t> price = ReadLevel(alarm, typed);
    const bool inThousands = Snap::IsInThousands(alarm.m_nField);
    if (!inThousands && (!IsCount(alarm) || price.value_or(-1) >= 0)) return price;
    const std::optional<double> amount = ReadAmount(Trim(typed)); // counts and money go beyond what a price can hold
    if (!amount) return {};
    const double units = std::round(inThousands ? *amount / 1000 : *amount);
    const auto [lowest, highest] = RangeOf(alarm);
    return units >= lowest && units <= highest ? std::optional(uint32_t(int64_t(units))) : std::nullopt;
}

} // namespace

CAlarm CAlarm::WithDefaults() {
    const Preferences& prefs = Prefs();
    CAlarm alarm;
    alarm.SetDelivery(ALARM_EVENT_SOUND, prefs.m_bDoSoundAlert);
    alarm.SetDelivery(ALARM_EVENT_DIALOG, prefs.m_bDoDialogAlert);
    alarm.SetDelivery(ALARM_EVENT_EMAIL, prefs.m_bDoEmailAlert);
    alarm.m_strEmailRecipients = prefs.m_strMailRecipients;
    alarm.m_strEmailMemo = prefs.m_strMailMemo;
    return alarm;
}

double CAlarm::Target() const { return ExactPrice(Units(*this, m_dwTarget), m_nPriceType); }

bool CAlarm::IsReachedBy(double value) const {
    return m_bTriggerOnNextUpdate || (m_nCondition == kAtOrAbove && value >= Target()) || (m_nCondition == kAtOrBelow && value <= Target());
}

AlarmCondition CAlarm::SideOf(const std::string& typed, double present) const {
    // One waits for a large trade or quote, whatever the size of the last one was. The day's volume never falls.
    constexpr int16_t kAwaitedAbove[] = {Snap::Volume, Snap::TradeSize, Snap::BidSize, Snap::AskSize, Snap::BestBidSize, Snap::BestAskSize};
    if (std::ranges::count(kAwaitedAbove, m_nField)) return kAtOrAbove;
    CAlarm below = *this;
    below.m_nCondition = kAtOrBelow; // what lies between two prices is below the upper one
    if (!below.SetTarget(typed)) return kAtOrAbove;
    constexpr int16_t kFalling[] = {Snap::Low, Snap::YearLow, Snap::ContractLow}; // who begins at one waits for the next
    const bool isAtLow = std::ranges::count(kFalling, m_nField) && below.Target() == present;
    return below.Target() < present || isAtLow ? kAtOrBelow : kAtOrAbove;
}

bool CAlarm::WaitsForTheSameAs(const CAlarm& other) const {
    return m_nField == other.m_nField && m_nCondition == other.m_nCondition && Target() == other.Target();
}

bool CAlarm::SetTarget(const std::string& typed) {
    const std::optional<uint32_t> target = ReadTarget(*this, typed);
    if (!target) return false;
    m_dwTarget = *target;
    if (pArkwellClient) m_countedOn = pArkwellClient->GetServerETime().GetDate(); // its dialog proposes today's shares
    return true;
}

uint32_t CAlarm::UnitsOf(double value) const {
    const auto [lowest, highest] = RangeOf(*this);
    constexpr double kHalf = 1e-6; // a half goes up, also where the division leaves a little less of it
    return uint32_t(std::llround(std::clamp(value / PriceTypeFactor(m_nPriceType) + kHalf, lowest, highest)));
}

bool CAlarm::WasTrial() const { return !IsPending() && !IsReachedBy(ExactPrice(Units(*this, m_dwTriggerValue), m_nPriceType)); }

const char* CAlarm::GetFieldName() const { return FindQuoteField(m_nField).name; }
const char* CAlarm::GetConditionText() const { return m_nCondition == kAtOrAbove ? ">=" : m_nCondition == kAtOrBelow ? "<=" : "-"; }
std::string CAlarm::TargetText(const std::string& symbol) const {
    return EditableText(symbol, m_nField, Units(*this, m_dwTarget), m_nPriceType);
}
std::string CAlarm::TriggerValueText(const std::string& symbol) const {
    return EditableText(symbol, m_nField, Units(*this, m_dwTriggerValue), m_nPriceType);
}

bool CAlarm::HasFiredToday() const {
    return !pArkwellClient || ToDisplayTime(m_tTriggered).GetDate() == ToDisplayTime(pArkwellClient->GetServerETime()).GetDate();
}

std::string CAlarm::TriggerTimeText() const {
    if (m_tTriggered == ETime()) return "";
    const ETime shown = ToDisplayTime(m_tTriggered);
    int hours, minutes, seconds;
    shown.GetHMS(hours, minutes, seconds);
    return (HasFiredToday() ? "" : shown.Format(true, false) + ' ') + Format("%02d:%02d:%02d", hours, minutes, seconds);
}
