#include "brimlet/dialogs/ComboTree.h"

#include "platform/core/include/Text.h"

void CComboTree::InsertPath(const std::string& path, const std::string& code) {
    const std::vector<std::string> parts = Split(path, kSeparator);
    size_t next = 0; // the first child of the part before
    for (size_t depth = 0; depth < parts.size(); ++depth) {
        if (depth > 0) SetHeading(int(next) - 1);
        const auto isInside = [&] { return next < m_nodes.size() && m_nodes[next].depth >= depth; };
        while (isInside() && (m_nodes[next].depth != depth || m_nodes[next].text != parts[depth])) ++next;
        if (!isInside()) {
            m_nodes.insert(m_nodes.begin() + ptrdiff_t(next), {parts[depth], depth});
            InsertItem(int(next), parts[depth], -1, 0, int(depth));
        }
        ++next;
    }
    if (next > 0) m_nodes[next - 1].code = code;
}

void CComboTree::DeleteAllItems() {
    m_nodes.clear();
    ResetContent();
}

std::optional<std::string> CComboTree::GetSelectedData() const {
    const int index = GetCurSel();
    return index < 0 ? std::nullopt : m_nodes[size_t(index)].code;
}

bool CComboTree::SelectByData(const std::string& code) {
    const auto node = std::ranges::find_if(m_nodes, [&](const Node& each) { return each.code == code; });
    return node != m_nodes.end() && SetCurSel(int(node - m_nodes.begin())) >= 0;
}
