#include "platform/core/include/IniFile.h"

#include "platform/core/files/Native.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <optional>

namespace {

std::string_view TrimView(std::string_view text) {
    const size_t first = std::min(text.find_first_not_of(" \t\r"), text.size());
    return text.substr(first, text.find_last_not_of(" \t\r") + 1 - first);
}

bool IsQuoted(std::string_view value) {
    return value.size() > 1 && value.front() == value.back() && (value.front() == '"' || value.front() == '\'');
}

// People write these files with editors that know only UTF-8. One that the suite has begun stays 8-bit, as its other readers expect.
bool ReadIni(const std::string& path, std::string& text, bool* utf8 = nullptr) {
    std::string bytes;
    if (!ReadNative(path, bytes)) return false;
    text = DecodeText(bytes);
    if (utf8) *utf8 = text != bytes;
    return true;
}

std::string NativeIni(const std::string& file) { return NativePath(PathFolder(file).empty() ? WindowsFolder() + file : file); }

// One key of one section in the text of an ini file.
struct Entry {
    std::string_view key, value;
    size_t valueAt, lineEnd; // where the text behind "=" begins and ends
};

// Calls for each key of the section until the answer is true. Tells where a new key of the section would go, if it is there at all.
template <class F> std::optional<size_t> WalkSection(std::string_view text, const std::string& section, F call) {
    std::optional<size_t> room;
    bool inside = false;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        const std::string_view line = TrimView(text.substr(at, end - at));
        const size_t equals = at + std::min(text.substr(at, end - at).find('='), end - at), next = std::min(end + 1, text.size());
        if (line.starts_with('[')) {
            inside = CompareNoCase(TrimView(line.substr(1, line.rfind(']') - 1)), section) == 0;
            if (inside && !room) room = next;
        } else if (inside && !line.empty()) {
            room = next;
            const size_t valueAt = equals + 1;
            const auto isTaken = [&] {
                return call(Entry{TrimView(text.substr(at, equals - at)), TrimView(text.substr(valueAt, end - valueAt)), valueAt, end});
            };
            if (equals < end && line[0] != ';' && isTaken()) return room;
        }
        at = next;
    }
    return room;
}

std::optional<std::string> ReadValue(const std::string& section, const std::string& key, const std::string& file) {
    std::string text;
    std::optional<std::string> found;
    if (!ReadIni(NativeIni(file), text)) return found;
    WalkSection(text, section, [&](const Entry& entry) {
        if (CompareNoCase(entry.key, key) != 0) return false;
        found = IsQuoted(entry.value) ? entry.value.substr(1, entry.value.size() - 2) : entry.value;
        return true;
    });
    return found;
}

// Sets the key, or takes it away when there is no value.
bool ChangeValue(const std::string& section, const std::string& key, const std::string* value, const std::string& file) {
    static constexpr std::string_view kLineEnds("\r\n\0", 3); // would tear the file apart or begin another key
    const bool clean = section.find_first_of(kLineEnds) == std::string::npos && key.find_first_of(kLineEnds) == std::string::npos
                       && (!value || value->find_first_of(kLineEnds) == std::string::npos);
    if (!clean || key.empty() || key[0] == ';' || key[0] == '[' || key.find('=') != std::string::npos) return false;

    const std::string path = FollowLinks(NativeIni(file));
    const FolderLock lock(path.substr(0, path.rfind('/') + 1) + ".");
    std::string text;
    bool utf8 = false;
    if (!ReadIni(path, text, &utf8) && FileExists(file)) return false; // unreadable is not empty
    const std::string lineEnd = text.find("\r\n") == std::string::npos ? "\n" : "\r\n";
    std::string written;
    if (value) written = TrimView(*value) != *value || IsQuoted(*value) ? '"' + *value + '"' : *value;

    std::optional<Entry> old;
    const auto room = WalkSection(text, section, [&](const Entry& entry) {
        if (CompareNoCase(entry.key, key) == 0) old = entry;
        return old.has_value();
    });
    if (old && value) {
        const bool carriage = old->lineEnd > old->valueAt && text[old->lineEnd - 1] == '\r';
        text.replace(old->valueAt, old->lineEnd - carriage - old->valueAt, written);
    } else if (old) {
        const size_t start = text.rfind('\n', old->valueAt - 1) + 1; // an empty value begins at its line's end
        text.erase(start, old->lineEnd + 1 - start);
    } else if (value) {
        const size_t at = room.value_or(text.size());
        std::string added = at && text[at - 1] != '\n' ? lineEnd : "";
        if (!room) added += (text.empty() ? "" : lineEnd) + "[" + section + "]" + lineEnd;
        text.insert(at, added + key + "=" + written + lineEnd);
    } else {
        return true;
    }
    return ReplaceNative(path, utf8 ? ToUtf8(text) : text);
}

} // namespace

std::string GetPrivateProfileString(const std::string& section, const std::string& key, const std::string& fallback, int maxChars,
                                    const std::string& file) {
    std::string value = ReadValue(section, key, file).value_or(fallback);
    if (maxChars > 0) value.resize(WholeLetters(value, size_t(maxChars)).size());
    return value;
}

int GetPrivateProfileInt(const std::string& section, const std::string& key, int fallback, const std::string& file) {
    const std::string value = Trim(ReadValue(section, key, file).value_or(""));
    const size_t digit = value.find_first_not_of("+-");
    return digit < 2 && IsDigit(value[digit]) ? ParseInt(value) : fallback;
}

bool WritePrivateProfileString(const std::string& section, const std::string& key, const std::string& value, const std::string& file) {
    return ChangeValue(section, key, &value, file);
}

bool DeletePrivateProfileKey(const std::string& section, const std::string& key, const std::string& file) {
    return ChangeValue(section, key, nullptr, file);
}

std::vector<std::string> PrivateProfileKeys(const std::string& section, const std::string& file) {
    std::string text;
    std::vector<std::string> keys;
    if (!ReadIni(NativeIni(file), text)) return keys;
    WalkSection(text, section, [&](const Entry& entry) {
        keys.emplace_back(entry.key);
        return false;
    });
    return keys;
}
