// A choice whose entries form a tree, which is always open. Only those without children can be chosen; each carries a code.
#pragma once
#include "platform/ui/include/ListBox.h"

class CComboTree : public CComboBoxEx {
public:
    static constexpr char kSeparator = '|';

    void InsertPath(const std::string& path, const std::string& code); // makes the levels that are missing
    void DeleteAllItems();

    std::optional<std::string> GetSelectedData() const;
    bool SelectByData(const std::string& code); // false, and no change, when no entry carries it

private:
    struct Node {
        std::string text;
        size_t depth = 0;
        std::optional<std::string> code;
    };
    std::vector<Node> m_nodes; // as they are listed: each is followed by all that lie below it
};
