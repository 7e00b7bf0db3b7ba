#include "ECommon/GUtil.h"

#include "ECommon/Globals.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <cctype>

bool GUtil::RemoveNonAscii(std::string& text) {
    return std::erase_if(text, [](char c) { return c <= 0; }) > 0;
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
