#include "externals/statlib/Texts.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace statlib {

std::string SizeToText(uint64_t bytes) {
    constexpr uint64_t kKilo = 1024, kMega = kKilo * kKilo;
    if (bytes < kKilo) return Format("%u B", bytes);
    return bytes < kMega ? Format("%u KB", bytes / kKilo) : Format("%u MB", bytes / kMega);
}

std::string HexText(uint64_t value) { return Format("0x%08X", value); }
std::string HexAndSizeText(uint64_t bytes) { return Format("%s (%s)", HexText(bytes), SizeToText(bytes)); }

std::string VersionText(const VersionDetails& version) {
    return Format("%u.%u.%u.%u", version.file[0], version.file[1], version.file[2], version.file[3]);
}

std::string LocalTimeStamp() {
    // Logs ask for every record, and the calendar costs more than all the rest of one.
    static constinit thread_local struct {
        int64_t second = -1;
        char text[32] = {};
    } last;
    const int64_t now = NowMs(), second = now / 1000, ms = now % 1000;
    if (second != last.second) {
        std::tm fields{};
        LocalTime(second, fields);
        FormatTo(last.text, sizeof last.text, "%s", FormatTime("%d.%m.%Y %H:%M:%S.", fields));
        last.second = second;
    }
    const char digits[] = {char('0' + ms / 100), char('0' + ms / 10 % 10), char('0' + ms % 10), 0};
    return std::string(last.text) + digits;
}

std::string HexDump(std::string_view bytes, size_t bytesPerLine) {
    std::string text;
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (i) text += bytesPerLine && i % bytesPerLine == 0 ? '\n' : ' ';
        text += Format("%02X", uint8_t(bytes[i]));
    }
    return text;
}

std::string TrimText(std::string_view text) {
    constexpr std::string_view kSpace = " \r\n\t";
    const size_t first = text.find_first_not_of(kSpace);
    return first == text.npos ? "" : std::string(text.substr(first, text.find_last_not_of(kSpace) + 1 - first));
}

static std::string WithPlainLetters(std::string_view text, char (*change)(char)) {
    std::string changed(text);
    for (char& c : changed)
        if (c > 0) c = change(c);
    return changed;
}

std::string ToLowerText(std::string_view text) { return WithPlainLetters(text, ToLower); }
std::string ToUpperText(std::string_view text) { return WithPlainLetters(text, ToUpper); }

std::string TransformText(uint32_t flags, std::string_view text) {
    std::string changed = flags & kTrim ? TrimText(text) : std::string(text);
    switch (flags & (kLower | kUpper)) {
    case kLower: return ToLowerText(changed);
    case kUpper: return ToUpperText(changed);
    default: return changed;
    }
}

std::vector<std::string> SplitText(std::string_view text, std::string_view delimiters) {
    std::vector<std::string> tokens;
    for (size_t at = text.find_first_not_of(delimiters); at != text.npos;) {
        const size_t end = text.find_first_of(delimiters, at);
        tokens.emplace_back(text.substr(at, end - at));
        at = text.find_first_not_of(delimiters, end);
    }
    return tokens;
}

std::string JoinText(const std::vector<std::string>& list, std::string_view separator) {
    std::string text;
    for (size_t i = 0; i < list.size(); ++i) {
        if (i && !list[i - 1].empty()) text += separator;
        text += list[i];
    }
    return text;
}

} // namespace statlib
