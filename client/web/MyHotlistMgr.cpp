#include "client/web/MyHotlistMgr.h"

#include "client/web/NetworkLib.h"
#include "client/web/XmlNode.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

#include <algorithm>

// Ids come from the server and become parts of file names.
static const std::string* IdOf(const XmlNode& node) {
    const std::string* id = node.attributeValue("id");
    const auto harmless = [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; };
    return id && !id->empty() && std::ranges::all_of(*id, harmless) ? id : nullptr;
}

void MyHotlistMgr::Start(const std::string& dataFolder, int refreshSeconds, Receiver receiver) {
    if (m_worker.IsRunning()) return;
    m_folder = dataFolder + "Hotlists/";
    m_refreshMs = uint64_t(std::max(refreshSeconds, 0)) * 1000;
    m_receiver = std::move(receiver);
    m_subscriptions.clear(); // of an earlier session
    m_numbersAreKnown = false;
    TakeAccount();
    m_stop.Reset();
    m_worker.Start([this] { return Run(); });
}

void MyHotlistMgr::Stop() {
    m_stop.Set();
    if (m_worker.IsRunning()) m_worker.Join();
}

void MyHotlistMgr::TakeAccount() {
    const std::lock_guard lock(m_lock);
    m_account = CurrentWebAccount();
}

std::vector<std::string> MyHotlistMgr::GetListNames() {
    const std::lock_guard lock(m_lock);
    m_numbersAreKnown = !m_catalogue.empty();
    std::vector<std::string> names;
    for (const HotListItem& item : m_catalogue) names.push_back(item.name);
    return names;
}

void MyHotlistMgr::Subscribe(int list) {
    const std::lock_guard lock(m_lock);
    if (list < 0 || list >= std::ssize(m_catalogue)) return;
    m_numbersAreKnown = true;
    if (!std::ranges::count(m_subscriptions, list, &Subscription::list)) m_subscriptions.push_back({list});
}

void MyHotlistMgr::Unsubscribe(int list) {
    const std::lock_guard lock(m_lock);
    std::erase_if(m_subscriptions, [&](const Subscription& each) { return each.list == list; });
}

// The session starts before the market does, with the copies of the last one.
int MyHotlistMgr::Run() {
    bool loaded = LoadLists();
    while (!m_stop.Wait(TheWebIntervals().shareServerStep)) {
        if (!loaded) loaded = LoadLists();
        ReGetSubs();
    }
    return 0;
}

bool MyHotlistMgr::LoadLists() {
    std::vector<HotListItem> catalogue;
    bool reached = Download("datasets.xml");
    for (const XmlNode& dataset : ReadCopy("datasets.xml").children) {
        const XmlNode* datasetName = dataset.find("name");
        if (!datasetName || !IdOf(dataset)) continue;
        const std::string stem = "hotlists_dataset_id_" + *IdOf(dataset);
        reached = reached && Download(stem + ".xml");
        for (const XmlNode& list : ReadCopy(stem + ".xml").children)
            if (IdOf(list) && list.find("name") && list.find("column1") && list.find("column2"))
                catalogue.push_back({Trim(Format("Xml %s %s", datasetName->text(), list.find("name")->text())),
                                     Format("%s_hotlist_id_%s.xml", stem, *IdOf(list))});
    }
    const std::lock_guard lock(m_lock);
    if (!m_numbersAreKnown) m_catalogue = std::move(catalogue);
    return reached;
}

void MyHotlistMgr::ReGetSubs() {
    const auto due = TakeDueList();
    if (!due || !Download(due->second)) return;
    std::vector<Row> rows;
    for (const XmlNode& row : ReadCopy(due->second).children)
        if (row.find("symbol") && row.find("value")) rows.push_back({row.find("symbol")->text(), row.find("value")->text()});
    m_receiver(due->first, rows);
}

// The one that has waited longest; of those that were never fetched, the newest.
std::optional<std::pair<int, std::string>> MyHotlistMgr::TakeDueList() {
    const std::lock_guard lock(m_lock);
    const uint64_t now = TickCount64();
    Subscription* chosen = nullptr;
    for (Subscription& each : m_subscriptions)
        if ((!each.lastFetch || now - each.lastFetch > m_refreshMs) && (!chosen || each.lastFetch <= chosen->lastFetch)) chosen = &each;
    if (!chosen) return std::nullopt;
    chosen->lastFetch = now;
    return std::pair(chosen->list, m_catalogue[size_t(chosen->list)].file);
}

bool MyHotlistMgr::Download(const std::string& file) {
    if (m_stop.Test()) return false;
    std::unique_lock lock(m_lock);
    const WebAccount account = m_account;
    lock.unlock();
    const std::string url = WithQuery(Format("https://%s/ContentRoot/RavoltHotlistWork/XML/%s", kDataServerPattern, file),
                                      {{"username", account.user}, {"pwd", account.password}});
    HttpsLib::Response response;
    CEvent ended;
    const auto request = NetworkLib::StartRequest({url}, {[&](HttpsLib::Response answer) {
                                                      response = std::move(answer);
                                                      ended.Set();
                                                  }});
    CWaitable* const either[] = {&m_stop, &ended};
    if (WaitAny(either, INFINITE) == 0) return false;

    std::string problem;
    if (const auto error = NetworkLib::ErrorOf(response))
        problem = error->Reason();
    else if (!CreateFolders(m_folder) || !WriteWholeFile(m_folder + file, response.body))
        problem = "Cannot write to " + m_folder;
    if (!problem.empty() && problem != m_lastProblem) E_LOG("Share server, %s: %s\n", file, problem);
    m_lastProblem = problem;
    return problem.empty();
}

XmlNode MyHotlistMgr::ReadCopy(const std::string& file) const {
    std::string text;
    if (!ReadWholeFile(m_folder + file, text)) return {};
    std::erase_if(text, [](char c) { return c == '\r' || c == '\n'; });
    XmlNode root;
    XmlParseOptions options;
    if (root.load(text, options)) return root;
    E_LOG("Share server, %s: %s\n", file, options.errorText);
    return {};
}
