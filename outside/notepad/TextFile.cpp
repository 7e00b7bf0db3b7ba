#include "outside/notepad/TextFile.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

static std::string WithLineEnds(std::string_view text, std::string_view lineEnd) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text.substr(i).starts_with("\r\n")) ++i;
        if (text[i] == '\r' || text[i] == '\n')
            result += lineEnd;
        else
            result += text[i];
    }
    return result;
}

std::string TextFile::Load(const std::string& path, std::string& text) {
    constexpr int64_t kLargestBytes = 32 << 20;
    std::string bytes;
    FileStatusInfo status;
    if (FileStatus(path, status) && status.size > kLargestBytes) return "is too large for this editor";
    if (IsFolder(path) || (status.size > 0 && !ReadWholeFile(path, bytes))) return "cannot be read";
    if (bytes.find('\0') != bytes.npos) return "is not a text file";

    if (const size_t end = bytes.find_first_of("\r\n"); end != bytes.npos)
        m_lineEnd = bytes.substr(end, bytes.substr(end, 2) == "\r\n" ? 2 : 1);
    const std::string decoded = FromUtf8(bytes);
    m_utf8 = decoded != bytes && ToUtf8(decoded) == bytes; // only where no character gets lost on the way
    text = WithLineEnds(m_utf8 ? decoded : bytes, "\r\n");
    return "";
}

bool TextFile::Save(const std::string& path, const std::string& text) const {
    FileStatusInfo status;
    if (FileStatus(path, status) && status.readOnly) return false;
    const bool needsUtf8 = To16(text).size() < text.size(); // letters of the user's own are to be read by other programs, too
    return WriteWholeFile(path, WithLineEnds(m_utf8 || needsUtf8 ? ToUtf8(text) : text, m_lineEnd));
}
