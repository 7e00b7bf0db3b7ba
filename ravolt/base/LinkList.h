// Menu entries with web addresses from a text file: "title TAB address TAB letters", a line a link. The Help menu, the charts and the
// browsers use such lists.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

class CMenu;

constexpr char kBrowserLinks[] = "RavoltUrls", kMessageBoardLinks[] = "RavoltMessageBoardUrls", kHelpLinks[] = "RavoltHelp";
constexpr unsigned kMostLinks = 200; // as many commands belong to a list

struct Link {
    enum { kSubmenu = 15 };
    std::string title, url; // the address with up to three "%s"; an empty title is a separator
    uint32_t arguments = 0; // as PageAddress::kinds
};

class LinkList {
public:
    // The first of these that is in the program folder is read, each as the user's .unf or else the delivered .inf.
    explicit LinkList(std::initializer_list<const char*> fileNames) : m_files(fileNames.begin(), fileNames.end()) {}
    const std::vector<Link>& Links(); // read on first use, and again as long as there is no file
    void AppendTo(CMenu& menu, unsigned firstCommand);
    static std::string Address(const Link& link, const std::string& symbol);

private:
    std::vector<std::string> m_files;
    std::vector<Link> m_links;
};
std::vector<Link> ParseLinks(const std::string& text);
