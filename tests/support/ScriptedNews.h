// A market that knows only news, and only those that a test gives it. While it lives, the news library of this suite folder dials it
// instead of the sample market, and tries again soon after an outage.
#pragma once
#include "platform/core/include/Sockets.h"

#include <atomic>
#include <list>

class ScriptedNews {
public:
    struct Item {
        std::string text;
        std::string symbols = "XYZ", category = "EARN", source = "SN";
        int64_t age = 0; // seconds before now
    };

    ScriptedNews();
    ~ScriptedNews();

    // They go to who follows the live news, and into the history. Later ones count as newer. Answers the library's ids of them.
    std::vector<int32_t> Send(const std::vector<Item>& items);
    int32_t SendOne(Item item) { return Send({std::move(item)}).front(); }
    void SendRawRow(const std::string& row);
    void SetStoryPage(std::string html); // the answer to every GET; while it is empty they get none
    void SetOutage(bool outage);         // all connections are closed, and new ones at once

private:
    struct Client {
        CStreamSocket socket;
        std::string input, liveId;
    };
    struct Row {
        int64_t time;
        std::string text;
    };
    void Run();
    bool Serve(Client& client);
    void Answer(Client& client, const std::string& line);

    CStreamListener m_listener;
    std::mutex m_lock;
    std::list<Client> m_clients;
    std::vector<Row> m_history;
    std::string m_storyPage = "<p>The story.</p>";
    bool m_outage = false;
    const int m_firstDay;
    std::atomic<bool> m_ending = false;
    CEvent m_wake;
    CThread m_thread;
};
