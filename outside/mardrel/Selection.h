// Selections and commands as the program writes them: "4==17 AND 2==0;5 -10", "SET;2=1;11==501 OR 11==502", "DELETE;*".
#pragma once
#include "outside/mardrel/Headline.h"
#include "outside/mardrel/HeadlineRecord.h"

namespace mardrel {

struct Condition {
    HeadlineField field;
    int32_t value;
};

struct SortKey {
    HeadlineField field;
    bool descending;
    bool operator==(const SortKey&) const = default;
};

class Selection {
public:
    using Alternative = std::span<const Condition>; // holds when all its conditions do

    static std::optional<Selection> Parse(std::string_view text); // without conditions: the query's own headlines

    size_t AlternativeCount() const { return m_ends.size(); }
    Alternative At(size_t alternative) const;
    const std::vector<SortKey>& SortKeys() const { return m_sortKeys; }

private:
    bool ReadConditions(std::string_view text);
    bool ReadSortKeys(std::string_view text);

    std::vector<Condition> m_conditions; // in one list, since a command may name 100,000 headlines
    std::vector<size_t> m_ends;
    std::vector<SortKey> m_sortKeys;
};

struct Command {
    Mark mark = kDeleted;
    bool on = true;
    std::optional<Selection> target; // none for "DELETE;*"

    static std::optional<Command> Parse(std::string_view text);
};

} // namespace mardrel
