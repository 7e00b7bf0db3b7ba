#include "tests/support/ScriptedNews.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr char kIni[] = "Hollet.ini";
constexpr int kNumbersPerDay = 1 << 15; // as the library makes ids of keys

void SendText(CStreamSocket& socket, const std::string& text) { (void)socket.SendAll(text.data(), int(text.size())); }

} // namespace

ScriptedNews::ScriptedNews() : m_firstDay(int(Now() / kSecondsPerDay)) {
    if (!m_listener.Listen(0) || !WritePrivateProfileString("Mardrel", "Server", Format("127.0.0.1:%d", m_listener.Port()), kIni)
        || !WritePrivateProfileString("Mardrel", "RetryMs", "20", kIni))
        throw std::runtime_error("the scripted news cannot start");
    m_thread.Start([this] {
        Run();
        return 0;
    });
}

ScriptedNews::~ScriptedNews() {
    m_ending = true;
    m_wake.Set();
    m_thread.Join();
    DeletePrivateProfileKey("Mardrel", "Server", kIni);
}

std::vector<int32_t> ScriptedNews::Send(const std::vector<Item>& items) {
    const std::lock_guard guard(m_lock);
    std::vector<int32_t> ids;
    for (const Item& item : items) {
        const int32_t id = ids.emplace_back(m_firstDay * kNumbersPerDay + int32_t(m_history.size()));
        const int64_t time = Now() - item.age;
        m_history.push_back({time, Format("%d-%d\t%d\t%s\t%s\t%s\t%s", id / kNumbersPerDay, id % kNumbersPerDay, time, item.symbols,
                                          item.category, item.source, item.text)});
    }
    for (Client& client : m_clients) {
        if (client.liveId.empty() || m_outage) continue;
        std::string rows;
        for (const Row& row : std::span(m_history).last(items.size())) rows += client.liveId + '\t' + row.text + '\n';
        SendText(client.socket, rows);
    }
    return ids;
}

void ScriptedNews::SendRawRow(const std::string& row) {
    const std::lock_guard guard(m_lock);
    for (Client& client : m_clients)
        if (!client.liveId.empty()) SendText(client.socket, client.liveId + '\t' + row + '\n');
}

void ScriptedNews::SetStoryPage(std::string html) {
    const std::lock_guard guard(m_lock);
    m_storyPage = std::move(html);
}

void ScriptedNews::SetOutage(bool outage) {
    const std::lock_guard guard(m_lock);
    m_outage = outage;
    m_wake.Set();
}

void ScriptedNews::Run() {
    while (!m_ending) {
        std::vector<CWaitable*> objects{&m_wake, &m_listener.Readable()};
        for (Client& client : m_clients) objects.push_back(&client.socket.Readable());
        const int ready = WaitAny(objects, INFINITE);
        const std::lock_guard guard(m_lock);
        if (ready == 1 && !m_listener.Accept(m_clients.emplace_back().socket, 0)) m_clients.pop_back();
        m_clients.remove_if([this](Client& client) { return m_outage || !Serve(client); });
    }
}

bool ScriptedNews::Serve(Client& client) {
    if (!client.socket.WaitReadable(0)) return true;
    char block[4096];
    const int size = client.socket.Receive(block, sizeof block);
    if (size <= 0) return false;
    client.input.append(block, size_t(size));
    if (client.input.starts_with("GET ")) {
        if (client.input.find("\r\n\r\n") == std::string::npos || m_storyPage.empty()) return true;
        SendText(client.socket,
                 Format("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\nContent-Length: %u\r\n\r\n%s", m_storyPage.size(), m_storyPage));
        return false;
    }
    for (size_t end; (end = client.input.find('\n')) != std::string::npos; client.input.erase(0, end + 1))
        Answer(client, client.input.substr(0, end));
    return true;
}

void ScriptedNews::Answer(Client& client, const std::string& line) {
    constexpr size_t kKind = 2, kAge = 8;
    std::vector<std::string> fields = Split(line, '\t');
    fields.resize(kAge + 1);
    std::vector<std::string> rows;
    if (fields[kKind] == "live") {
        client.liveId = fields[0];
        return;
    }
    if (fields[kKind] == "services") rows = {"SN\tSample News", "MW\tMarket Wire"};
    if (fields[kKind] == "categories") rows = {"EARN\tCompanies|Earnings", "MERG\tCompanies|Mergers", "ECON\tMarkets|Economy"};
    if (fields[kKind] == "list") {
        std::vector<Row> newestFirst(m_history.rbegin(), m_history.rend());
        std::ranges::stable_sort(newestFirst, std::greater(), &Row::time);
        const int64_t after = fields[kAge].empty() ? 0 : Now() - ParseInt64(fields[kAge]);
        for (Row& row : newestFirst)
            if (row.time > after) rows.push_back(std::move(row.text));
    }
    rows.push_back("END\t0\t0\t0");
    std::string answer;
    for (const std::string& row : rows) answer += fields[0] + '\t' + row + '\n';
    SendText(client.socket, answer);
}
