// A text file as the editor holds it: with CR LF between its lines, and written back with the line ends and the coding that it had.
#pragma once
#include <string>

class TextFile {
public:
    [[nodiscard]] std::string Load(const std::string& path, std::string& text); // answers what went wrong, or ""; a missing file is empty
    [[nodiscard]] bool Save(const std::string& path, const std::string& text) const;

private:
    std::string m_lineEnd = "\n";
    bool m_utf8 = false;
};
