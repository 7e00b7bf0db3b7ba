#include "externals/statlib/IniStore.h"

#include "externals/statlib/Texts.h"

namespace statlib {
namespace {

struct Place {
    std::string_view section, key;
};

Place SplitPath(std::string_view path) {
    const size_t separator = path.rfind('\\');
    if (separator == path.npos) return {"", path};
    return {path.substr(0, separator), path.substr(separator + 1)};
}

bool IsSameName(std::string_view a, std::string_view b) { return a.size() == b.size() && ToLowerText(a) == ToLowerText(b); }

auto* Find(auto& list, std::string_view name) {
    const auto found = std::ranges::find_if(list, [name](const auto& item) { return IsSameName(item.name, name); });
    return found == list.end() ? nullptr : &*found;
}

template <class Item> Item& FindOrAppend(std::vector<Item>& list, std::string_view name) {
    Item* const found = Find(list, name);
    return found ? *found : list.emplace_back(Item{std::string(name)});
}

std::optional<std::string> Unquoted(std::string_view raw) {
    const std::string text = TrimText(raw);
    if (!text.starts_with('"') && !text.starts_with('\'')) return text;
    if (text.back() != text.front()) return std::nullopt;
    return text.size() == 1 ? "" : text.substr(1, text.size() - 2);
}

} // namespace

bool IniStore::Set(std::string_view path, std::string_view value) {
    const Place place = SplitPath(path);
    if (place.key.empty()) return false;
    FindOrAppend(FindOrAppend(m_sections, place.section).entries, place.key).value = value;
    return true;
}

std::optional<std::string> IniStore::Get(std::string_view path) const {
    const Place place = SplitPath(path);
    const IniSection* const section = place.key.empty() ? nullptr : Find(m_sections, place.section);
    const IniEntry* const entry = section ? Find(section->entries, place.key) : nullptr;
    return entry ? std::optional(entry->value) : std::nullopt;
}

std::string IniStore::Serialize() const {
    std::string text;
    for (const IniSection& section : m_sections) {
        text += "[" + section.name + "]\n";
        for (const IniEntry& entry : section.entries) {
            if (!entry.name.empty()) text += entry.name + "=";
            if (!entry.name.empty() || !entry.value.empty()) text += entry.value + "\n";
        }
        text += "\n";
    }
    return text;
}

bool IniStore::Load(std::string_view document) {
    std::string section;
    for (std::string line : SplitText(document, "\n")) {
        std::erase(line, '\r');
        line = TrimText(line.substr(0, line.find(';')));
        if (line.empty() || line.starts_with('#')) continue;
        if (line.starts_with('[')) {
            if (!line.ends_with(']')) return false;
            section = line.substr(1, line.size() - 2);
            FindOrAppend(m_sections, section);
            continue;
        }
        const size_t equals = line.find('=');
        const auto key = Unquoted(equals == line.npos ? "" : line.substr(0, equals));
        const auto value = Unquoted(line.substr(equals + 1));
        if (!key || !value) return false;
        if (!key->empty() || !value->empty()) FindOrAppend(m_sections, section).entries.push_back({*key, *value});
    }
    return true;
}

} // namespace statlib
