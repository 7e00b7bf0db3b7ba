#include "ECommon/TimeZones.h"

#include "ECommon/LogonSettings.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/ZoneTime.h"

#include <algorithm>

// The offset in the text holds where the system has no time-zone data.
// clang-format off
static constexpr TimeZoneRow kZones[] = {
    {0, "(GMT-12:00) International Date Line West"},
    {1, "(GMT-11:00) Midway Island, Samoa"},
    {2, "(GMT-10:00) Hawaii"},
    {3, "(GMT-09:00) Alaska"},
    {4, "(GMT-08:00) Pacific Time (US & Canada}, Tijuana"},
    {5, "(GMT-07:00) Arizona"},
    {6, "(GMT-07:00) Chihuahua, La Paz, Mazatlan"},
    {7, "(GMT-07:00) Mountain Time (US & Canada)"},
    {8, "(GMT-06:00) Central America"},
    {9, "(GMT-06:00) Guadalajara, Mexico City, Monterrey"},
    {10, "(GMT-06:00) Saskatchewan"},
    {11, "(GMT-05:00) Bogota, Lima, Quito"},
    {12, "(GMT-05:00) Eastern Time (US & Canada)"},
    {13, "(GMT-05:00) Indiana (East)"},
    {kServerTimeZone, "(GMT-05:00) Vistrel Server Time (U.S. Eastern)"},
    {14, "(GMT-04:00) Atlantic Time (Canada)"},
    {15, "(GMT-04:00) Caracas, La  Paz"},
    {16, "(GMT-04:00) Santiago"},
    {17, "(GMT-03:30) Newfoundland"},
    {18, "(GMT-03:00) Brasilia"},
    {19, "(GMT-03:00) Buenos Aires, Georgetown"},
    {20, "(GMT-03:00) Greenland"},
    {21, "(GMT-02:00) Mid-Atlantic"},
    {22, "(GMT-01:00) Azores"},
    {23, "(GMT-01:00) Cape Verde Is."},
    {24, "(GMT+00:00) Casablanca, Monrovia"},
    {25, "(GMT+00:00) Greenwich Mean time : Dublin, Edinburgh, Lisbon, London"},
    {26, "(GMT+01:00) Amsterdam, Berlin, Bern, rome, Stockholm, Vienna"},
    {27, "(GMT+01:00) Belgrade, Bratislava, Budapest, Ljubljana, Prague"},
    {28, "(GMT+01:00) Brussels, Copenhagen, Madrid, Paris"},
    {29, "(GMT+01:00) Sarajevo, Skopje, Warsaw, Zagreb"},
    {30, "(GMT+01:00) West Central Africa"},
    {31, "(GMT+02:00) Athens, Istanbul, Minsk"},
    {32, "(GMT+02:00) Bucharest"},
    {33, "(GMT+02:00) Cairo"},
    {34, "(GMT+02:00) Harare, Pretoria"},
    {35, "(GMT+02:00) Helsinki, Kyiv, Riga, Sofia, Talinin, Vilnius"},
    {36, "(GMT+02:00) Jerusalem"},
    {37, "(GMT+03:00) Baghdad"},
    {38, "(GMT+03:00) Kuwait, Riyadh"},
    {39, "(GMT+03:00) Moscow, St. Petersburg, Volgograd"},
    {40, "(GMT+03:00) Nairobi"},
    {41, "(GMT+03:30) Tehran"},
    {42, "(GMT+04:00) Abu Dhabi, Muscat"},
    {43, "(GMT+04:00) Baku, Tbilisi, Yerevan"},
    {44, "(GMT+04:30) Kabul"},
    {45, "(GMT+05:00) Ekaterinburg"},
    {46, "(GMT+05:00) Islamabad, Karachi, Tashkent"},
    {47, "(GMT+05:30) Chennai, Kolkata, Mumbai, New Delhi"},
    {48, "(GMT+05:45) Kathmandu"},
    {49, "(GMT+06:00) Almaty, Novosibirsk"},
    {50, "(GMT+06:00) Astana, Dhaka"},
    {51, "(GMT+06:00) Sri Jayawardenapura"},
    {52, "(GMT+06:00) Rangoon"},
    {53, "(GMT+07:00) Bangkok, Hanoi, Jakarta"},
    {54, "(GMT+07:00) Krasnoyarsk"},
    {55, "(GMT+08:00) Beijing, Chongqing, Hong Kong, Urumqi"},
    {56, "(GMT+08:00) Irkutsk, Ulaan Bataar"},
    {57, "(GMT+08:00) Kuala Lumpur, Singapore"},
    {58, "(GMT+08:00) Perth"},
    {59, "(GMT+08:00) Taipei"},
    {60, "(GMT+09:00) Osaka, Sapporo, Tokyo"},
    {61, "(GMT+09:00) Seoul"},
    {62, "(GMT+09:00) Yakutsk"},
    {63, "(GMT+09:30) Adelaide"},
    {64, "(GMT+09:30) Darwin"},
    {65, "(GMT+10:00) Brisbane"},
    {66, "(GMT+10:00) Canberra, Melbourne Sydney"},
    {67, "(GMT+10:00) Guam, Port Moresby"},
    {68, "(GMT+10:00) Hobart"},
    {69, "(GMT+10:00) Vladivostok"},
    {70, "(GMT+11:00) Magadan, Solomon Is., New Caledonia"},
    {71, "(GMT+12:00) Auckland, Wellington"},
    {72, "(GMT+12:00) Fiji, Kamchatka, Marshall Is."},
    {73, "(GMT+13:00) Nuku'alofa"},
};

// Their places as the system's time-zone data name them, parted by blanks where their clocks have parted since.
static constexpr struct {
    int key;
    std::string_view zones;
} kPlaces[] = {
    {0, "Etc/GMT+12"}, {1, "Pacific/Pago_Pago"}, {2, "Pacific/Honolulu"}, {3, "America/Anchorage"}, {4, "America/Los_Angeles"},
    {5, "America/Phoenix"}, {6, "America/Mazatlan"}, {7, "America/Denver"}, {8, "America/Guatemala"}, {9, "America/Mexico_City"},
    {10, "America/Regina"}, {11, "America/Bogota"}, {12, "America/New_York"}, {13, "America/Indiana/Indianapolis"},
    {kServerTimeZone, "America/New_York"}, {14, "America/Halifax"}, {15, "America/Caracas"}, {16, "America/Santiago"}, {17, "America/St_Johns"},
    {18, "America/Sao_Paulo"}, {19, "America/Argentina/Buenos_Aires"}, {20, "America/Nuuk"}, {21, "Atlantic/South_Georgia"},
    {22, "Atlantic/Azores"}, {23, "Atlantic/Cape_Verde"}, {24, "Africa/Monrovia Africa/Casablanca"}, {25, "Europe/London"},
    {26, "Europe/Berlin"}, {27, "Europe/Belgrade"}, {28, "Europe/Paris"}, {29, "Europe/Warsaw"}, {30, "Africa/Lagos"},
    {31, "Europe/Athens Europe/Istanbul Europe/Minsk"}, {32, "Europe/Bucharest"}, {33, "Africa/Cairo"}, {34, "Africa/Harare"},
    {35, "Europe/Helsinki"}, {36, "Asia/Jerusalem"}, {37, "Asia/Baghdad"}, {38, "Asia/Riyadh"}, {39, "Europe/Moscow"},
    {40, "Africa/Nairobi"}, {41, "Asia/Tehran"}, {42, "Asia/Dubai"}, {43, "Asia/Baku"}, {44, "Asia/Kabul"}, {45, "Asia/Yekaterinburg"},
    {46, "Asia/Karachi"}, {47, "Asia/Kolkata"}, {48, "Asia/Kathmandu"}, {49, "Asia/Almaty Asia/Novosibirsk"},
    {50, "Asia/Dhaka Asia/Almaty"}, {51, "Asia/Colombo"}, {52, "Asia/Yangon"}, {53, "Asia/Bangkok"}, {54, "Asia/Krasnoyarsk"},
    {55, "Asia/Shanghai"}, {56, "Asia/Irkutsk"}, {57, "Asia/Singapore"}, {58, "Australia/Perth"}, {59, "Asia/Taipei"}, {60, "Asia/Tokyo"},
    {61, "Asia/Seoul"}, {62, "Asia/Yakutsk"}, {63, "Australia/Adelaide"}, {64, "Australia/Darwin"}, {65, "Australia/Brisbane"},
    {66, "Australia/Sydney"}, {67, "Pacific/Port_Moresby"}, {68, "Australia/Hobart"}, {69, "Asia/Vladivostok"}, {70, "Asia/Magadan"},
    {71, "Pacific/Auckland"}, {72, "Pacific/Fiji"}, {73, "Pacific/Tongatapu"},
};
// clang-format on

std::span<const TimeZoneRow> TimeZones() { return kZones; }

int TimeZoneOffset(int key) {
    for (const TimeZoneRow& row : kZones) {
        if (row.key != key) continue;
        const std::string_view text = row.text; // "(GMT-05:00) ..."
        const int minutes = ParseInt(text.substr(5, 2)) * 60 + ParseInt(text.substr(8, 2));
        return text[4] == '-' ? -minutes : minutes;
    }
    return -300;
}

int ChosenTimeZone() {
    CRegKey preferences;
    int32_t chosen = 0;
    const bool any = preferences.Open(kRegUser, LogonSettings::ProfilePath() + "\\Regional");
    return any && preferences.GetBinary("Time Zone", &chosen, sizeof chosen) ? chosen : kServerTimeZone;
}

std::string PlaceOfZone(int key) {
    const auto* const row = std::ranges::find(kPlaces, key, [](const auto& place) { return place.key; });
    if (row == std::end(kPlaces)) return "";
    const std::vector<std::string> zones = Split(row->zones, ' ');
    return std::ranges::count(zones, DesktopZone()) ? DesktopZone() : zones[0]; // whose clock the user has in mind
}
