#include "quillmod/plugins/continuous/RollPreferences.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "quillmod/base/Logging.h"
#include "quillmod/tables/TagFile.h"

#include <algorithm>
#include <optional>

namespace {

constexpr char kSystemFile[] = "rollprefs.tab", kUserFile[] = "user-rollprefs.tab";
constexpr std::string_view kDeferToSystem = "*Zentrik Default"; // as a user's rule

class RollPreferencesReader : public CXHtmlParserT<RollPreferencesReader> {
public:
    using Faulty = ZtRollPreferences::Faulty;
    RollPreferencesReader(std::string_view text, ZtRollPreferences& preferences, Faulty entries)
        : CXHtmlParserT(text), m_preferences(preferences), m_takesAll(entries == Faulty::Taken) {}

    std::vector<std::string> Read() {
        Parse();
        if (!m_accepted) Tell(R"(there is no <ROLLPREFERENCES version="1">)");
        if (m_accepted && !m_ended) Tell("there is no </ROLLPREFERENCES>");
        LeaveOpenRule();
        for (const auto& [line, root] : m_roots) AddRoot(line, root);
        return std::move(m_faults);
    }

    void OnStartTag(std::string_view tag, const TagAttributes& attributes, bool&) {
        m_attributes = &attributes;
        if (Is(tag, "ROLLPREFERENCES") && Value("version") == "1") m_accepted = true;
        if (!m_accepted) return;
        if (Is(tag, "ROOT")) ReadRoot();
        if (Is(tag, "ROLL")) OpenRule();
        if (Is(tag, "ANCHOR") && m_rule) ReadAnchor();
        if (Is(tag, "OFFSET") && m_rule) ReadOffset();
    }
    void OnEndTag(std::string_view tag, bool& go) {
        if (Is(tag, "ROLL") && m_rule) CloseRule();
        if (!Is(tag, "ROLLPREFERENCES")) return;
        m_ended = true;
        go = false;
    }

private:
    bool Has(std::string_view name) const { return FindAttribute(*m_attributes, name); }
    std::string Value(std::string_view name) const { return Has(name) ? std::string(*FindAttribute(*m_attributes, name)) : ""; }
    int Number(std::string_view name) {
        const std::string text = Trim(Value(name));
        if (Has(name) && !AllDigits(text.substr(text.starts_with('-') || text.starts_with('+'))))
            Tell(Format(R"(%s="%s" is no number)", name, text));
        return ParseInt(text);
    }

    void Tell(const std::string& fault, int line) { m_faults.push_back(Format("line %d: %s", line, fault)); }
    void Tell(const std::string& fault) {
        Tell(fault, GetLine());
        m_ruleIsFaulty = true;
    }

    void ReadRoot() {
        const std::string months = Value("months");
        const bool hasMonths = months.find_first_of(kFuturesMonthLetters) != months.npos;
        const bool hasAll = Has("name") && Has("rollid") && Has("months");
        if (!hasAll || !hasMonths) Tell(R"(a ROOT wants name, rollid and months, such as "HMUZ")");
        if (hasAll && (hasMonths || m_takesAll))
            m_roots.push_back({GetLine(), {Value("name"), Value("exchange"), Value("rollid"), months, Is(Value("backadjusted"), "yes")}});
    }
    void AddRoot(int line, const RollRoot& root) { // when all rules are known
        const bool hasRule = root.rollid == kDeferToSystem || Is(m_preferences.FindRoll(root.rollid).name, root.rollid);
        if (!hasRule) Tell(Format(R"(%s has no rule "%s")", root.name, root.rollid), line);
        if (hasRule || m_takesAll) m_preferences.AddRoot(root);
    }

    void OpenRule() {
        LeaveOpenRule();
        if (!Has("rollid")) return Tell("a ROLL wants a rollid");
        m_rule = RollRule{.name = Value("rollid")};
        m_ruleIsFaulty = false;
    }
    void LeaveOpenRule() {
        if (m_rule) Tell(Format(R"(the rule "%s" has no </ROLL>)", m_rule->name));
        m_rule.reset();
    }
    void CloseRule() {
        const bool isWhole = m_rule->anchorType != RollRule::Anchor::None && m_rule->offsetType != RollRule::Offset::None;
        if (!isWhole && !m_ruleIsFaulty) Tell("a ROLL wants an ANCHOR and an OFFSET");
        if (!m_ruleIsFaulty || m_takesAll) m_preferences.AddRoll(*m_rule);
        m_rule.reset();
    }
    void ReadAnchor() {
        const bool isWeekday = Is(Value("type"), "weekday") && Has("name");
        if (!Has("index") || (!isWeekday && !Is(Value("type"), "monthday")))
            return Tell(R"(an ANCHOR wants an index, and type="weekday" with a name or type="monthday")");
        if (isWeekday) {
            const auto day = std::ranges::find_if(kWeekdayNames, [&](std::string_view name) { return Is(name, Value("name")); });
            m_rule->weekday = day == std::end(kWeekdayNames) ? 0 : int(day - kWeekdayNames) + 1;
            if (!m_rule->weekday) Tell(Format(R"("%s" is no weekday)", Value("name")));
        }
        m_rule->anchorType = isWeekday ? RollRule::Anchor::Weekday : RollRule::Anchor::MonthDay;
        m_rule->index = Number("index");
        m_rule->monthOffset = Number("month-offset");
    }
    void ReadOffset() {
        const bool isCalendar = Is(Value("type"), "calendar"), isBusiness = Is(Value("type"), "business");
        if (!Has("index") || (!isCalendar && !isBusiness)) Tell(R"(an OFFSET wants an index, and type="calendar" or type="business")");
        if (!Has("index") || !Has("type")) return;
        if (isCalendar) m_rule->offsetType = RollRule::Offset::CalendarDays;
        if (isBusiness) m_rule->offsetType = RollRule::Offset::BusinessDays;
        m_rule->offset = Number("index");
    }

    ZtRollPreferences& m_preferences;
    const bool m_takesAll;
    const TagAttributes* m_attributes = nullptr;   // of the tag that is being read
    bool m_accepted = false, m_ended = false;      // the file's version, and its last tag
    std::vector<std::pair<int, RollRoot>> m_roots; // with their lines
    std::optional<RollRule> m_rule;                // that is open
    bool m_ruleIsFaulty = false;
    std::vector<std::string> m_faults;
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

std::vector<std::string> ZtRollPreferences::Read(std::string_view file, Faulty entries) {
    const std::string_view firstLine = file.substr(0, file.find('\n'));
    if (firstLine.find("<?xml") != firstLine.npos) file.remove_prefix(firstLine.size());
    return RollPreferencesReader(file, *this, entries).Read();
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
        if (!folder.empty() && !FileExists(folder)) TraceMessage("The folder of the roll rules, %s, does not exist\n", folder);
    }
    const auto pathOf = [&](const char* name) { return m_folder.empty() ? name : PathJoin(m_folder, name); };
    const bool newSystemFile = TakeNewerTime(pathOf(kSystemFile), m_systemTime);
    const bool newUserFile = TakeNewerTime(pathOf(kUserFile), m_userTime);
    if (!newSystemFile && !newUserFile) return;

    const auto read = [&](const char* name, ZtRollPreferences& preferences, ZtRollPreferences::Faulty entries) {
        std::string text;
        if (!ReadWholeFile(pathOf(name), text)) return;
        for (const std::string& fault : preferences.Read(text, entries)) TraceMessage("%s, %s\n", name, fault);
    };
    m_system.Clear();
    read(kSystemFile, m_system, ZtRollPreferences::Faulty::Taken);
    m_merged = m_system;
    read(kUserFile, m_merged, ZtRollPreferences::Faulty::Refused); // a slip must not give other prices: the delivered rules hold
}
