#include "quillmod/tables/TagFile.h"

std::string JoinTagLines(std::string_view file, TagLines lines) {
    std::string out;
    out.reserve(file.size());
    for (size_t at = 0; at < file.size();) {
        const size_t end = std::min(file.find('\n', at), file.size());
        std::string_view line = file.substr(at, end - at);
        at = end + 1;
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (lines == TagLines::Trimmed) {
            const size_t first = std::min(line.find_first_not_of(" \t\r\v\f"), line.size());
            line = line.substr(first, line.find_last_not_of(" \t\r\v\f") + 1 - first);
            if (line.starts_with('#')) continue;
        }
        if (lines != TagLines::All && line.size() > 1 && (line[1] == '?' || line[1] == '!')) continue;
        out += line;
    }
    return out;
}
