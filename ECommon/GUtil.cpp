#include "ECommon/GUtil.h"

#include <cctype>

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
