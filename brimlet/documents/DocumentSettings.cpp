#include "brimlet/documents/DocumentSettings.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/TimeZones.h"
#include "brimlet/documents/GlimberDoc.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

int GetDocSettingInt(const CGlimberDocument* document, SettingId id) {
    const auto own = document ? document->OwnSetting(id) : std::nullopt;
    return own ? *own : GetSettingInt(id);
}

void SetDocSettingInt(CGlimberDocument& document, SettingId id, int value) { document.SetOwnSetting(id, value); }

constexpr size_t kLongestTime = 31;

HeadlineTimeFormat::HeadlineTimeFormat(const CGlimberDocument* document) : m_gmt(GetDocSettingInt(document, SettingId::TimeInGmt)) {
    const std::string format = GetSettingText(SettingId::TimeFormat);
    const size_t bar = format.find('|');
    m_ofToday = format.substr(0, bar);
    if (bar != format.npos) m_ofOtherDays = format.substr(bar + 1);
    if (!m_gmt) SetDisplayTimeZone(PlaceOfZone(ChosenTimeZone())); // he may choose another while this program runs
    BreakDown(Now(), m_today);
}

bool HeadlineTimeFormat::BreakDown(int64_t time, std::tm& fields) const {
    return m_gmt ? UtcTime(time, fields) : DisplayTime(time, fields);
}

std::string HeadlineTimeFormat::Text(int64_t time) const {
    std::tm fields{};
    if (time < 0 || !BreakDown(time, fields)) return {};
    const bool today = fields.tm_year == m_today.tm_year && fields.tm_yday == m_today.tm_yday;
    return FormatTime(today ? m_ofToday : m_ofOtherDays, fields).substr(0, kLongestTime);
}
