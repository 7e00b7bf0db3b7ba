// The zones in which the clock and the charts can show times. The offset stands in the text.
#include "ravolt/base/Preferences.h"

#include "platform/core/include/Text.h"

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
    {-1, "(GMT-05:00) Vistrel Server Time (U.S. Eastern)"},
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
