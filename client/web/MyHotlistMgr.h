// The older kind of hot lists: XML files on the share server, which the in-process server offers as packets. A thread of its own
// downloads the catalogue and, in turn, the lists that are subscribed. The last good copy of each file is kept in the folder "Hotlists".
#pragma once
#include "client/web/WebServices.h"
#include "platform/core/include/Threads.h"

#include <optional>
#include <vector>

struct XmlNode;

class MyHotlistMgr {
public:
    struct Row {
        std::string symbol, value;
    };
    using Receiver = std::function<void(int list, const std::vector<Row>& rows)>; // called on the manager's thread

    ~MyHotlistMgr() { Stop(); }

    void Start(const std::string& dataFolder, int refreshSeconds, Receiver receiver);
    void Stop();        // no download is waited for
    void TakeAccount(); // that of the logon, at the start and after each change of it

    std::vector<std::string> GetListNames(); // a list's number is its place, for as long as the session lasts
    void Subscribe(int list);
    void Unsubscribe(int list);

private:
    struct HotListItem {
        std::string name, file;
    };
    struct Subscription {
        int list = 0;
        uint64_t lastFetch = 0; // 0: never
    };

    int Run();
    bool LoadLists(); // false when the share server was not reached
    void ReGetSubs();
    std::optional<std::pair<int, std::string>> TakeDueList(); // its number and file
    bool Download(const std::string& file);
    XmlNode ReadCopy(const std::string& file) const;

    std::string m_folder;
    uint64_t m_refreshMs = 0;
    Receiver m_receiver;
    std::mutex m_lock; // of the next four
    WebAccount m_account;
    std::vector<HotListItem> m_catalogue;
    bool m_numbersAreKnown = false; // outside, so the catalogue must stay
    std::vector<Subscription> m_subscriptions;
    std::string m_lastProblem; // logged once
    CEvent m_stop{true};
    CThread m_worker;
};
