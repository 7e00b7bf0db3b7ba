// An ini document in memory. A path is "section\key"; names match in any case, and the first match counts.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace statlib {

class IniStore {
public:
    bool Set(std::string_view path, std::string_view value); // false without a key
    std::optional<std::string> Get(std::string_view path) const;
    std::string Serialize() const;
    bool Load(std::string_view document); // adds to what is there; at a bad line false, and what came before it stays

private:
    struct IniEntry {
        std::string name, value;
    };
    struct IniSection {
        std::string name;
        std::vector<IniEntry> entries;
    };
    std::vector<IniSection> m_sections;
};

} // namespace statlib
