#include "client/session/MsgNotifList.h"

#include "platform/core/include/Text.h"

#include <algorithm>

bool MsgNotifList::Add(ServerKey key, OpId id) {
    std::vector<OpId>& ids = m_lists[key];
    if (std::find(ids.begin(), ids.end(), id) != ids.end()) return false;
    ids.push_back(id);
    return true;
}

bool MsgNotifList::Remove(ServerKey key, OpId id) {
    const auto found = m_lists.find(key);
    if (found == m_lists.end() || std::erase(found->second, id) == 0) return false;
    if (found->second.empty()) m_lists.erase(found);
    return true;
}

std::vector<ServerKey> MsgNotifList::RemoveEverywhere(OpId id) {
    std::vector<ServerKey> unwanted;
    for (auto& [key, ids] : m_lists)
        if (std::erase(ids, id) && ids.empty()) unwanted.push_back(key);
    for (const ServerKey key : unwanted) m_lists.erase(key);
    return unwanted;
}

void MsgNotifList::RemoveRemote() {
    std::erase_if(m_lists, [](const auto& list) { return !(list.first & kLocalServiceFlag); });
}

const std::vector<OpId>* MsgNotifList::Get(ServerKey key) const {
    const auto found = m_lists.find(key);
    return found == m_lists.end() ? nullptr : &found->second;
}

bool MsgNotifList::Contains(ServerKey key, OpId id) const {
    const std::vector<OpId>* ids = Get(key);
    return ids && std::find(ids->begin(), ids->end(), id) != ids->end();
}

void MsgNotifList::Dump(std::vector<std::string>& lines) const {
    for (const auto& [key, ids] : m_lists) lines.push_back(Format("%08X: %d operators", key, int(ids.size())));
}
