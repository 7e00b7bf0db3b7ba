#include "quillmod/plugins/continuous/RollPreferences.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "quillmod/tables/TagFile.h"

#include <algorithm>
#include <optional>

namespace {

constexpr char kSystemFile[] = "rollprefs.tab", kUserFile[] = "user-rollprefs.tab";
constexpr std::string_view kDeferToSystem = "*Zentrik Default"; // as a user's rule

class RollPreferencesReader : public CXHtmlParserT<RollPreferencesReader> {
public:
    RollPreferencesReader(std::string_view text, ZtRollPreferences& preferences) : CXHtmlParserT(text), m_preferences(preferences) {}

    void OnStartTag(std::string_view tag, const TagAttributes& attributes, bool&) {
        m_attributes = &attributes;
        if (Is(tag, "ROLLPREFERENCES") && Value("version") == "1") m_accepted = true;
        if (!m_accepted) return;
        if (Is(tag, "ROOT")) ReadRoot();
        if (Is(tag, "ROLL")) m_rule = Has("rollid") ? std::optional(RollRule{.name = Value("rollid")}) : std::nullopt;
        if (Is(tag, "ANCHOR") && m_rule && Has("index")) ReadAnchor();
        if (Is(tag, "OFFSET") && m_rule && Has("type") && Has("index")) ReadOffset();
    }
    void OnEndTag(std::string_view tag, bool& go) {
        if (Is(tag, "ROLL") && m_rule) m_preferences.AddRoll(*std::exchange(m_rule, std::nullopt));
        if (Is(tag, "ROLLPREFERENCES")) go = false;
    }

private:
    bool Has(std::string_view name) const { return FindAttribute(*m_attributes, name); }
    std::string Value(std::string_view name) const { return Has(name) ? std::string(*FindAttribute(*m_attributes, name)) : ""; }

    void ReadRoot() {
        if (!Has("name") || !Has("rollid") || !Has("months")) return;
        m_preferences.AddRoot({Value("name"), Value("exchange"), Value("rollid"), Value("months"), Is(Value("backadjusted"), "yes")});
    }
    void ReadAnchor() {
        if (Is(Value("type"), "weekday") && Has("name")) {
            const auto day = std::ranges::find_if(kWeekdayNames, [&](std::string_view name) { return Is(name, Value("name")); });
            m_rule->anchorType = RollRule::Anchor::Weekday;
            m_rule->weekday = day == std::end(kWeekdayNames) ? 0 : int(day - kWeekdayNames) + 1;
        } else if (Is(Value("type"), "monthday")) {
            m_rule->anchorType = RollRule::Anchor::MonthDay;
        } else {
            return;
        }
        m_rule->index = ParseInt(Value("index"));
        m_rule->monthOffset = ParseInt(Value("month-offset"));
    }
    void ReadOffset() {
        if (Is(Value("type"), "calendar")) m_rule->offsetType = RollRule::Offset::CalendarDays;
        if (Is(Value("type"), "business")) m_rule->offsetType = RollRule::Offset::BusinessDays;
        m_rule->offset = ParseInt(Value("index"));
    }

    ZtRollPreferences& m_preferences;
    const TagAttributes* m_attributes = nullptr; // of the tag that is being read
    bool m_accepted = false;                     // the file's version
    std::optional<RollRule> m_rule;              // that is open
};

bool TakeNewerTime(const std::string& path, uint64_t& known) {
    FileStatusInfo status;
    if (!FileStatus(path, status) || status.write100ns <= known) return false;
    known = status.write100ns;
    return true;
}

} // namespace

std::string& RollPreferencesFolder() {
    static std::string& folder = *new std::string;
    return folder;
}

void ZtRollPreferences::Clear() {
    m_roots.clear();
    m_rules.clear();
}

void ZtRollPreferences::Read(std::string_view file) {
    const std::string_view firstLine = file.substr(0, file.find('\n'));
    if (firstLine.find("<?xml") != firstLine.npos) file.remove_prefix(firstLine.size());
    RollPreferencesReader(file, *this).Parse();
}

void ZtRollPreferences::AddRoot(RollRoot root) {
    std::erase_if(m_roots, [&](const RollRoot& old) { return old.name == root.name && old.exchange == root.exchange; });
    m_roots.push_back(std::move(root));
}

void ZtRollPreferences::AddRoll(RollRule rule) {
    std::erase_if(m_rules, [&](const RollRule& old) { return old.name == rule.name; });
    m_rules.push_back(std::move(rule));
}

const RollRoot& ZtRollPreferences::FindRoot(std::string_view name, std::string_view exchange) const {
    static const RollRoot kBuiltIn{.name = "default-hardcoded-root", .rollid = "default-hardcoded", .months = "HMUZ"};
    for (const auto& [wantedName, wantedExchange] : {std::pair{name, exchange}, {"default", ""}})
        for (const RollRoot& root : m_roots)
            if (CompareNoCase(root.name, wantedName) == 0 && CompareNoCase(root.exchange, wantedExchange) == 0) return root;
    return kBuiltIn;
}

const RollRule& ZtRollPreferences::FindRoll(std::string_view name) const {
    static const RollRule kBuiltIn{
        .name = "default-hardcoded", .anchorType = RollRule::Anchor::MonthDay, .index = 1, .offsetType = RollRule::Offset::CalendarDays};
    const auto found = std::ranges::find_if(m_rules, [&](const RollRule& rule) { return CompareNoCase(rule.name, name) == 0; });
    return found == m_rules.end() ? kBuiltIn : *found;
}

RootRules RollPreferenceFiles::Find(std::string_view name, std::string_view exchange) {
    Refresh();
    const RollRoot& root = m_merged.FindRoot(name, exchange);
    return {root, m_merged.FindRoll(root.rollid == kDeferToSystem ? m_system.FindRoot(name, exchange).rollid : root.rollid)};
}

void RollPreferenceFiles::Refresh() {
    if (const std::string folder = RollPreferencesFolder(); folder != m_folder) {
        *this = {};
        m_folder = folder;
    }
    const auto pathOf = [&](const char* name) { return m_folder.empty() ? name : PathJoin(m_folder, name); };
    const bool newSystemFile = TakeNewerTime(pathOf(kSystemFile), m_systemTime);
    const bool newUserFile = TakeNewerTime(pathOf(kUserFile), m_userTime);
    if (!newSystemFile && !newUserFile) return;

    std::string text;
    m_system.Clear();
    if (ReadWholeFile(pathOf(kSystemFile), text)) m_system.Read(text);
    m_merged = m_system;
    if (ReadWholeFile(pathOf(kUserFile), text)) m_merged.Read(text);
}
