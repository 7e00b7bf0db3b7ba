#include "ravolt/base/TableWriter.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <utility>

void TableWriter::Cell(std::string_view text) {
    if (std::exchange(m_lineBegun, true)) m_text += m_separator;
    const char breaks[] = {m_separator, '\r', '\n', 0};
    const bool isLost = text.empty() && m_separator == ' '; // most readers take several blanks for one
    if (text.find_first_of(breaks) == std::string_view::npos && !text.starts_with('"') && !isLost) {
        m_text += text;
        return;
    }
    m_text += '"';
    for (const char c : text) m_text.append(c == '"' ? 2 : 1, c);
    m_text += '"';
}

void TableWriter::EndLine() {
    m_text += "\r\n";
    m_lineBegun = false;
}

bool TableWriter::Save(const std::string& path) const {
    if (WriteWholeFile(path, ToUtf8(m_text))) return true; // other programs read it
    AfxMessageBox("Error opening file.\r\n\r\n" + path + "\r\ncould not be saved. Is the disk full, or the folder write-protected?",
                  MB_ICONEXCLAMATION);
    return false;
}
