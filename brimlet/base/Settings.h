// The user's settings, each known by the number of the control that edits it, and the histories of the symbol and keyword fields.
#pragma once
#include "platform/core/include/Geometry.h"
#include "platform/core/include/Registry.h"

#include <string>
#include <vector>

constexpr char kCompany[] = "Zentrik", kProductName[] = "Hollet";

// One number may name both an integer and a text; the kind of access decides.
enum class SettingId : UINT {
    TimeInGmt = 1020,
    FilterToolbar = 1022,
    PreviewBanner = 1023,
    FilterPane = 1024,
    CaseSensitive = 1026,
    WholeWord = 1028,
    AlertEnabled = 1033,
    SoundOnAlert = 1034,
    SinglePreview = 1035,
    SingleClickActivate = 1039,
    HoursBack = 1041,
    AnyKeyword = 1045,
    Limit = 1074, // below 0: all
    DaysBack = 1100,
    MarkTimeout = 1101,
    AlertTimeout = 1102,
    UpdateCurrentOnGo = 1103,

    Symbol = 1014,
    Source = 1019,
    Keyword = 1020,
    Category = 1021,
    TimeFormat = 1040,
    SupportPage = 31776,

    Font = 1031,
};

CProfile& Profile(); // the program's, for what other classes keep under sections of their own

// The stored value, or the default when there is none or it is damaged.
int GetSettingInt(SettingId id);
std::string GetSettingText(SettingId id);
void GetSettingBinary(SettingId id, void* buffer, size_t size);

// After a write that succeeded, all documents and the pop-up are told. A failed one is told to the user.
bool SetSettingInt(SettingId id, int value);
bool SetSettingText(SettingId id, const std::string& text);
bool SetSettingBinary(SettingId id, const void* data, size_t size);

LOGFONT GetListFont(); // SettingId::Font, held to what can be shown

enum class HistoryField : UINT { Symbol = 1000, Keyword = 1002 };
std::vector<std::string> GetHistory(const std::string& service, HistoryField field);
bool AddToHistory(const std::string& service, HistoryField field, const std::string& text);
bool ClearHistory();
