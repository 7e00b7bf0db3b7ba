#include "brimlet/base/Settings.h"

#include "brimlet/base/NewsProgram.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/StoredLook.h"

#include <set>

namespace {

constexpr char kSettingsSection[] = "Ambient", kHistorySection[] = "Service Defaults";
constexpr size_t kLongestHistory = 50;

enum class Kind { Switch, Number, Text, Binary };

struct Setting {
    SettingId id;
    Kind kind;
    const char* name;
    int number = 0; // the defaults
    const char* text = "";
    int least = INT32_MIN, most = INT32_MAX; // a stored number outside is damaged
};

constexpr Setting kSettings[] = {
    {SettingId::TimeInGmt, Kind::Switch, "Time In Gmt", 0},
    {SettingId::FilterToolbar, Kind::Switch, "Filter Toolbar", 1},
    {SettingId::PreviewBanner, Kind::Switch, "Preview Banner", 1},
    {SettingId::FilterPane, Kind::Switch, "Filter Toolbar2", 0},
    {SettingId::CaseSensitive, Kind::Switch, "Case Sensitive", 0},
    {SettingId::WholeWord, Kind::Switch, "Whole Word", 0},
    {SettingId::AlertEnabled, Kind::Switch, "Alert Enabled", 0},
    {SettingId::SoundOnAlert, Kind::Switch, "Sound on Alert", 1},
    {SettingId::SinglePreview, Kind::Switch, "Single Preview", 0},
    {SettingId::SingleClickActivate, Kind::Switch, "Single Click Activate", 0},
    {SettingId::AnyKeyword, Kind::Switch, "Keyword's OR", 0},
    {SettingId::UpdateCurrentOnGo, Kind::Switch, "Update Current on Go", 0},
    {SettingId::HoursBack, Kind::Number, "Hours Back", 1, "", 1, 24},
    {SettingId::Limit, Kind::Number, "Limit", 200},
    {SettingId::DaysBack, Kind::Number, "Days Back", 10, "", 0},
    {SettingId::MarkTimeout, Kind::Number, "Mark Timeout", 2, "", 0, kSecondsPerDay},
    {SettingId::AlertTimeout, Kind::Number, "Alert Timeout", 10, "", 0, kSecondsPerDay},
    {SettingId::Symbol, Kind::Text, "Symbol"},
    {SettingId::Source, Kind::Text, "Source"},
    {SettingId::Keyword, Kind::Text, "Keyword"},
    {SettingId::Category, Kind::Text, "Category"},
    {SettingId::TimeFormat, Kind::Text, "Time Format", 0, "%#I:%M %p|%d %b %Y %#I:%M %p"},
    {SettingId::SupportPage, Kind::Text, "Support Page", 0, "https://support.zentrik.example/hollet"},
    {SettingId::Font, Kind::Binary, "Font"},
};

// An id without a row is a setting too, named by its number.
Setting Find(SettingId id, Kind access) {
    for (const Setting& setting : kSettings)
        if (setting.id == id && (setting.kind == Kind::Switch ? Kind::Number : setting.kind) == access) return setting;
    return {id, access, nullptr};
}

std::string NameOf(const Setting& setting) { return setting.name ? setting.name : Format("#%d", setting.id); }

bool Announce(SettingId id, bool written) {
    if (TellIfSettingUnsaved(written) && GlimberApp()) GlimberApp()->BroadcastSettingChange(id);
    return written;
}

std::string HistoryName(const std::string& service, HistoryField field) {
    return Format("%s %s", field == HistoryField::Symbol ? "Symbol" : "Keyword", service);
}

} // namespace

CProfile& Profile() {
    static CProfile profile(kCompany, kProductName);
    return profile;
}

int GetSettingInt(SettingId id) {
    const Setting setting = Find(id, Kind::Number);
    const int stored = Profile().GetInt(kSettingsSection, NameOf(setting), setting.number);
    if (setting.kind == Kind::Switch) return stored != 0;
    return stored >= setting.least && stored <= setting.most ? stored : setting.number;
}

std::string GetSettingText(SettingId id) {
    const Setting setting = Find(id, Kind::Text);
    return Profile().GetString(kSettingsSection, NameOf(setting), setting.text);
}

void GetSettingBinary(SettingId id, void* buffer, size_t size) {
    std::memset(buffer, 0, size);
    if (LOGFONT font; id == SettingId::Font && StockFont()->GetLogFont(font)) std::memcpy(buffer, &font, std::min(size, sizeof font));
    if (std::vector<uint8_t> stored; Profile().GetBinary(kSettingsSection, NameOf(Find(id, Kind::Binary)), stored))
        std::copy_n(stored.begin(), std::min(size, stored.size()), static_cast<uint8_t*>(buffer));
}

bool SetSettingInt(SettingId id, int value) {
    const std::string name = NameOf(Find(id, Kind::Number));
    return Announce(id, Profile().GetInt(kSettingsSection, name, ~value) == value || Profile().WriteInt(kSettingsSection, name, value));
}

bool SetSettingText(SettingId id, const std::string& text) {
    return Announce(id, GetSettingText(id) == text || Profile().WriteString(kSettingsSection, NameOf(Find(id, Kind::Text)), text));
}

bool SetSettingBinary(SettingId id, const void* data, size_t size) {
    return Announce(id, Profile().WriteBinary(kSettingsSection, NameOf(Find(id, Kind::Binary)), data, size));
}

LOGFONT GetListFont() {
    LOGFONT font;
    GetSettingBinary(SettingId::Font, &font, sizeof font);
    return SafeFont(font);
}

// ---- Histories: each entry is followed by a comma

std::vector<std::string> GetHistory(const std::string& service, HistoryField field) {
    const std::string stored = Profile().GetString(kHistorySection, HistoryName(service, field));
    return Split(stored.substr(0, stored.rfind(',') + 1), ',', false);
}

bool AddToHistory(const std::string& service, HistoryField field, const std::string& text) {
    if (Trim(text).empty()) return true;
    const std::string name = HistoryName(service, field), stored = Profile().GetString(kHistorySection, name);
    std::set<std::string> kept;
    std::string list;
    for (const std::string& each : Split(stored + ',' + text, ','))
        if (const std::string entry = Trim(each); !entry.empty() && kept.size() < kLongestHistory && kept.insert(entry).second)
            list += entry + ',';
    return list == stored || TellIfSettingUnsaved(Profile().WriteString(kHistorySection, name, list));
}

bool ClearHistory() {
    const int result = CRegKey::DeleteTree(kRegUser, Profile().Path() + '\\' + kHistorySection);
    return result == kRegOk || result == kRegMissing;
}
