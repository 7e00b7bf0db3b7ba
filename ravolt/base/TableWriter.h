// Lines of cells as a text file that spreadsheets read. The old file stays as it is until Save has succeeded.
#pragma once
#include <string>
#include <string_view>

class TableWriter {
public:
    explicit TableWriter(char separator) : m_separator(separator) {}

    void Reserve(size_t bytes) { m_text.reserve(bytes); }
    void Cell(std::string_view text); // in quotes where a reader would else take it apart
    void EndLine();
    const std::string& Text() const { return m_text; }
    [[nodiscard]] bool Save(const std::string& path) const; // tells the user when it fails

private:
    char m_separator;
    std::string m_text;
    bool m_lineBegun = false;
};
