// Who wants the live data of a key. Lists hold ids, so a freed operator cannot be met.
#pragma once
#include "client/include/Ids.h"

#include <string>
#include <unordered_map>
#include <vector>

class MsgNotifList {
public:
    bool Add(ServerKey key, OpId id);                 // false when it was there
    bool Remove(ServerKey key, OpId id);              // false when it was not
    std::vector<ServerKey> RemoveEverywhere(OpId id); // answers the keys that nobody wants any more
    const std::vector<OpId>* Get(ServerKey key) const;
    bool Contains(ServerKey key, OpId id) const;
    void RemoveRemote(); // keys of the Arkwell servers
    void RemoveAll() { m_lists.clear(); }
    void Dump(std::vector<std::string>& lines) const;

private:
    std::unordered_map<ServerKey, std::vector<OpId>> m_lists;
};
