#include "ravolt/base/SuiteTime.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Preferences.h"

#include <cstdlib>

bool HasOwnTimeZone() { return Prefs().m_nTimeZoneIndex != -1 && pArkwellClient->GetParam(Param::CanShiftTimeZone); }

SuiteTime GetSuiteTime() {
    SYSTEMTIME time;
    int summer = 0;
    pArkwellClient->GetServerTime(&time, &summer);
    const int offset = Prefs().m_nGmtOffsetMinutes;
    const std::string zone = HasOwnTimeZone()
                                 ? Format("(GMT%c%02d:%02d)", offset < 0 ? '-' : '+', std::abs(offset) / 60, std::abs(offset) % 60)
                             : summer ? "EDT"
                                      : "EST";
    return {time.wYear, time.wMonth, time.wDay, Format("%02d:%02d:%02d %s", time.wHour, time.wMinute, time.wSecond, zone)};
}
