// The lists that one client has asked for, served one after the other and a record at a time. Owned by its connection.
#pragma once
#include "daskel/delivery/DkSockSv.h"
#include "daskel/delivery/ListWalk.h"

class CDkList {
public:
    struct Request {
        std::string text;
        ItemList items;
        bool operator==(const Request&) const = default;
    };
    struct Step {
        bool ended = false;
        int length = 0; // 0: nothing to send in this step
        std::string_view symbol;
    };

    void AddRequest(const std::string& text, const ItemList& items); // an equal one is not added twice
    void Remove(std::string_view text);
    bool IsEmpty() const { return m_requests.empty(); }
    size_t PendingCount() const { return m_requests.size(); }
    const Request& First() const { return m_requests.front(); }
    std::string PopFirst();

    Step GetNext(const CDkSockSv& client, std::span<uint8_t> buffer); // of the first request

private:
    void Restart();
    Step NextFile(std::span<uint8_t> buffer);

    std::deque<Request> m_requests;
    std::optional<ListWalk> m_walk;
    std::optional<std::deque<std::vector<uint8_t>>> m_files; // the notices that are still to be sent
};
