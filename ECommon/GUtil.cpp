#include "ECommon/GUtil.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cctype>

static std::string LocalTimeText(std::string_view format, int64_t time) {
    std::tm fields{};
    return LocalTime(time, fields) ? FormatTime(format, fields) : "";
}

bool GUtil::RemoveNonAscii(std::string& text) {
    return std::erase_if(text, [](char c) { return c <= 0; }) > 0;
}

void GUtil::TrimTrailingBlanks(std::string& text) { text.erase(text.find_last_not_of(' ') + 1); }

bool GUtil::EndsWithNoCase(std::string_view text, std::string_view ending) {
    return text.size() >= ending.size() && CompareNoCase(text.substr(text.size() - ending.size()), ending) == 0;
}

void GUtil::SortStrings(std::vector<std::string>& texts) { std::ranges::sort(texts); }

std::string GUtil::ServerTimeStamp(int64_t serverTime) { return LocalTimeText("%m-%d-%Y_%H:%M:%S", serverTime); }
std::string GUtil::FormatTimeLocale(int64_t time) { return LocalTimeText("%c", time); }

std::string GUtil::TraceSystemError(int code) {
    const std::string text = Format("Error code: %s\n", SystemErrorText(code));
    OutputDebugString(text);
    return text;
}

void GUtil::DumpCsaToNotepadFile(const std::vector<std::string>& texts, const std::string& prefix) {
    if (prefix.empty()) return ReportCheck(__FILE__, __LINE__, __func__, "!prefix.empty()");
    std::string all;
    for (const std::string& text : texts) all += text;
    std::erase(all, '\r');
    std::string path;
    for (int number = 1; path.empty() || FileExists(path); ++number)
        path = PathJoin(TempFolder(), Format("%s %d.txt", SafeFileName(prefix), number));
    if (WriteWholeFile(path, all)) OpenInNotepad(path);
}

void GUtil::OpenInNotepad(const std::string& path) {
    if (!CProcess().Start({.commandLine = "Notepad.exe \"" + path + "\""})) ShellOpenFile(path);
}

void GUtil::BeepIfEnabled(UINT type) {
    if (Globals().m_bEnableMessageBeep) MessageBeep(type);
}

std::string GUtil::IndentLines(std::string_view text, int blanks) {
    std::string out;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        if (at) out.append(size_t(blanks), ' ');
        out.append(text.substr(at, end - at)) += '\n';
        at = end + 1;
    }
    return out;
}

std::string GUtil::IndentBraces(std::string_view text) {
    std::string out;
    size_t level = 0;
    bool open = false; // a line has been begun
    const auto begin = [&] { out.append(3 * level, ' '); };
    const auto end = [&] {
        if (open) out += "\r\n";
        open = false;
    };
    for (const char c : text) {
        switch (c) {
        case '{':
            if (!open) begin();
            out += "{\r\n";
            open = false;
            ++level;
            break;
        case '}':
            end();
            if (level) --level;
            begin();
            out += "}\r\n";
            break;
        case ';':
        case '\n': end(); break;
        case '\r': break;
        default:
            if (!open && std::isprint(static_cast<unsigned char>(c))) {
                begin();
                open = true;
            }
            out += c;
        }
    }
    return out;
}
