// The month cycles and roll rules of futures roots, from "rollprefs.tab" and the user's "user-rollprefs.tab". The library never writes
// these files.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Where these files lie: one folder for all managers of the process.
std::string& RollPreferencesFolder();

struct RollRoot {
    std::string name, exchange, rollid, months;
    bool backadjusted = false;
};

// A contract rolls some days before or after an anchor day near its month.
struct RollRule {
    enum class Anchor { None, Weekday, MonthDay };
    enum class Offset { None, BusinessDays, CalendarDays };

    std::string name;
    Anchor anchorType = Anchor::None;
    int weekday = 0; // 1 is Sunday; 0 unknown
    int index = 0;   // the n-th such weekday, or the day of the month
    int monthOffset = 0;
    Offset offsetType = Offset::None;
    int offset = 0;
};

class ZtRollPreferences {
public:
    enum class Faulty { Taken, Refused };

    void Clear();
    // Its entries replace those of the same name; what stands before damage counts. Gives what is wrong there, line by line.
    std::vector<std::string> Read(std::string_view file, Faulty entries);
    void AddRoot(RollRoot root);
    void AddRoll(RollRule rule);

    const RollRoot& FindRoot(std::string_view name, std::string_view exchange) const; // else "default", else the built-in one
    const RollRule& FindRoll(std::string_view name) const;                            // else the built-in one

private:
    std::vector<RollRoot> m_roots;
    std::vector<RollRule> m_rules;
};

struct RootRules {
    RollRoot root;
    RollRule rule;
};

// Both files, read again when one of them is newer than at the last question. The log tells what is wrong in them.
class RollPreferenceFiles {
public:
    RootRules Find(std::string_view root, std::string_view exchange);

private:
    void Refresh();

    ZtRollPreferences m_system, m_merged;
    std::string m_folder;
    uint64_t m_systemTime = 0, m_userTime = 0;
};
