#include "ravolt/base/LinkList.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/PageAddress.h"
#include "ravolt/base/Profile.h"

#include <algorithm>

// One letter for each "%s".
static uint32_t ParseArguments(const std::string& letters) {
    uint32_t arguments = 0;
    for (int i = 0; i < std::min(int(letters.size()), PageAddress::kValues); ++i) {
        PageValue kind = PageValue::None;
        switch (ToUpper(letters[size_t(i)])) {
        case 'S': kind = PageValue::BareSymbol; break;
        case 'E': kind = PageValue::Exchange; break;
        case 'C':
        case 'D': kind = PageValue::Symbol; break;
        case 'N':
        case 'U': kind = PageValue::User; break;
        case 'P': kind = PageValue::Password; break;
        case 'I': arguments = 0; break; // forgets those before it
        }
        arguments |= uint32_t(kind) << (PageAddress::kBitsOfValue * i);
    }
    return arguments;
}

std::vector<Link> ParseLinks(const std::string& text) {
    std::vector<Link> links;
    for (std::string line : Split(text, '\n')) {
        if (line.ends_with('\r')) line.pop_back();
        const size_t tab = line.find('\t', 1);
        if (tab == std::string::npos) continue;
        const std::string title = line.substr(0, tab);
        Link link;
        if (title[0] == '-') { // "--- News ---" opens a submenu, dashes alone are a separator
            const size_t begin = std::min(title.find_first_not_of('-'), tab);
            link.title = title.substr(begin, title.find('-', begin) - begin);
            link.arguments = link.title.empty() ? 0 : Link::kSubmenu;
        } else if (IsLetter(title[0]) || IsDigit(title[0]) || title[1] != '-') {
            const std::vector<std::string> fields = Split(line.substr(tab + 1), '\t');
            const auto begin = std::find_if(fields[0].begin(), fields[0].end(), IsLetter);
            if (begin == fields[0].end()) continue;
            link.title = title;
            link.url.assign(begin, fields[0].end());
            link.arguments = fields.size() > 1 && !fields[1].empty() ? ParseArguments(fields[1]) : 1;
        }
        links.push_back(std::move(link));
    }
    return links;
}

const std::vector<Link>& LinkList::Links() {
    if (!m_links.empty()) return m_links;
    for (const std::string& name : m_files) {
        const std::string file = PathJoin(GetProgramFolder(), name);
        if (std::string text; ReadWholeFile(file + ".unf", text) || ReadWholeFile(file + ".inf", text))
            return m_links = ParseLinks(DecodeText(text));
    }
    return m_links;
}

void LinkList::AppendTo(CMenu& menu, unsigned firstCommand) {
    CMenu* into = &menu;
    const std::vector<Link>& links = Links();
    for (size_t i = 0; i < std::min<size_t>(links.size(), kMostLinks); ++i) {
        const Link& link = links[i];
        if (link.arguments == Link::kSubmenu) {
            auto popup = std::make_unique<CMenu>();
            popup->CreatePopupMenu();
            into = popup.get();
            menu.AppendMenu(std::move(popup), link.title);
        } else
            into->AppendMenu(link.title.empty() ? MF_SEPARATOR : MF_STRING, firstCommand + UINT(i), link.title);
    }
}

std::string LinkList::Address(const Link& link, const std::string& symbol) { return PageAddress{link.url, link.arguments}.For(symbol); }
