// Menu entries with web addresses from a text file: "title TAB address TAB letters", a line a link. The Help menu and the charts use such
// lists.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

class CMenu;

struct Link {
    enum { kSubmenu = 15 };
    std::string title, url; // the address with up to three "%s"; an empty title is a separator
    uint32_t arguments = 0; // four bits each, lowest first: 1 symbol without prefix, 2 its prefix, 3 symbol, 4 user, 5 password
};

class LinkList {
public:
    // In an address, in place of the password: whoever sends the request puts it in, for known hosts only.
    static constexpr char kPasswordMark[] = "{password}";

    explicit LinkList(std::string fileName) : m_file(std::move(fileName)) {} // .unf, the user's, or .inf in the program folder
    const std::vector<Link>& Links();                                        // read on first use, and again as long as there is no file
    void AppendTo(CMenu& menu, unsigned firstCommand);
    static std::string Address(const Link& link, const std::string& symbol);

private:
    std::string m_file;
    std::vector<Link> m_links;
};
std::vector<Link> ParseLinks(const std::string& text);
