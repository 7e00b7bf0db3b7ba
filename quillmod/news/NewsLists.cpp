#include "quillmod/news/NewsLists.h"

#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "quillmod/tables/TagFile.h"

#include <algorithm>

void CNewsServices::AddLines(std::string_view lines) {
    m_announced = true;
    for (const std::string& line : Split(lines.substr(0, lines.find('\0')), '\n', false)) {
        if (std::ranges::count(m_lines, line)) continue;
        m_lines.push_back(line);
        m_codes.push_back(line.substr(0, line.find(',')));
        m_joinedCodes += (m_joinedCodes.empty() ? "" : ",") + m_codes.back();
    }
}

const char* CNewsServices::GetService(int index) const { return index >= 0 && index < GetCount() ? m_lines[size_t(index)].c_str() : ""; }

namespace {

class CategoryParser : public CXHtmlParserT<CategoryParser> {
public:
    using CXHtmlParserT::CXHtmlParserT;
    std::vector<std::string> texts;

    void OnStartTag(std::string_view name, const TagAttributes& attributes, bool&) {
        if (Is(name, "categories")) m_inSection = true;
        if (!m_inSection) return;
        const std::string_view *title = FindAttribute(attributes, "title"), *code = FindAttribute(attributes, "code");
        if (Is(name, "category")) m_paths.push_back(Path() + (title ? std::string(*title) + '|' : ""));
        if (Is(name, "subcategory") && title && code && !Path().empty())
            texts.push_back(Path() + std::string(*title) + '[' + std::string(*code) + ']');
    }
    void OnEndTag(std::string_view name, bool&) {
        if (Is(name, "categories")) m_inSection = false;
        if (m_inSection && Is(name, "category") && !m_paths.empty()) m_paths.pop_back();
    }

private:
    std::string Path() const { return m_paths.empty() ? "" : m_paths.back(); }

    bool m_inSection = false;
    std::vector<std::string> m_paths; // of each open category: "Markets|Stocks|"
};

} // namespace

void CNewsCategories::Load() {
    constexpr char kFile[] = "NewsCategories.tab";
    if (m_loaded) return;
    std::string path = SearchPath(kFile), file;
    if (path.empty()) path = PathJoin(GetPrivateProfileString("DASKEL", "FilePath", "", 260, "Daskel.ini"), kFile); // with the other tables
    if (!ReadWholeFile(path, file)) return;
    const std::string text = JoinTagLines(file, TagLines::Plain);
    CategoryParser parser(text);
    m_loaded = parser.Parse();
    if (m_loaded) m_texts = std::move(parser.texts);
}

int CNewsCategories::GetCount() {
    Load();
    return int(m_texts.size()) + 1;
}

const char* CNewsCategories::GetCategory(int index) {
    if (index < 0 || index >= GetCount()) return "";
    return index == 0 ? "ALL CATEGORIES" : m_texts[size_t(index - 1)].c_str();
}
