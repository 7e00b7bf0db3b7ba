#include "ravolt/base/SuiteTime.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "ECommon/TimeZones.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Preferences.h"

#include <cstdlib>

bool HasOwnTimeZone() { return Prefs().m_nTimeZoneIndex != -1 && pArkwellClient->GetParam(Param::CanShiftTimeZone); }

void ShowTimesInZone() {
    if (!pArkwellClient->GetParam(Param::CanShiftTimeZone)) return;
    pArkwellClient->SetParam(Param::DisplayTimeZone, uintptr_t(Prefs().m_nGmtOffsetMinutes));
    if (HasOwnTimeZone()) SetDisplayTimeZone(PlaceOfZone(Prefs().m_nTimeZoneIndex)); // the offset alone knows no summer time
}

SuiteTime GetSuiteTime() {
    SYSTEMTIME time;
    int summer = 0;
    pArkwellClient->GetServerTime(&time, &summer);
    constexpr int kStandardMinutes = -300, kSummerMinutes = -240;
    const int offset = (summer ? kSummerMinutes : kStandardMinutes) + GetTimeZoneShift();
    const std::string zone = HasOwnTimeZone()
                                 ? Format("(GMT%c%02d:%02d)", offset < 0 ? '-' : '+', std::abs(offset) / 60, std::abs(offset) % 60)
                             : summer ? "EDT"
                                      : "EST";
    return {time.wYear, time.wMonth, time.wDay, Format("%02d:%02d:%02d %s", time.wHour, time.wMinute, time.wSecond, zone)};
}
