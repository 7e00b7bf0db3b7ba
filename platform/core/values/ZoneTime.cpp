#include "platform/core/include/ZoneTime.h"

#include <QTimeZone>

std::vector<ZoneSwitch> ZoneSwitches(std::string_view name) {
    const QTimeZone zone(QByteArray(name.data(), int(name.size())));
    if (!zone.isValid()) return {};
    const QDateTime first(QDate(1970, 1, 1), QTime(), Qt::UTC), last(QDate(2073, 1, 1), QTime(), Qt::UTC);
    const auto row = [](const QDateTime& since, int seconds) { return ZoneSwitch{since.toSecsSinceEpoch(), seconds / 60}; };
    std::vector<ZoneSwitch> switches{row(first, zone.offsetFromUtc(first))};
    for (const auto& next : zone.transitions(first, last)) switches.push_back(row(next.atUtc, next.offsetFromUtc));
    return switches;
}

std::string DesktopZone() { return QTimeZone::systemTimeZoneId().toStdString(); }
