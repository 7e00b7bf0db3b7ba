#include "outside/mardrel/MarketFeed.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

namespace mardrel {
namespace {

using namespace marketline;

constexpr DWORD kQuietMs = 5000, kPatienceMs = 15000;
constexpr uint64_t kNever = UINT64_MAX;

void TakeRow(std::string_view row, std::vector<Headline>& headlines) {
    if (auto headline = Headline::FromRow(row))
        headlines.push_back(std::move(*headline));
    else
        OutputDebugString("mardrel: a headline without a usable key is dropped");
}

CVariant::TextTable CodesAndNames(const Answer& answer) {
    CVariant::TextTable table;
    ForEachRow(answer.rows, [&](std::string_view row) {
        RowReader fields(row);
        const std::string code(fields.Text());
        if (!code.empty()) table.push_back({code, std::string(fields.Text())});
    });
    return table;
}

} // namespace

MarketFeed::MarketFeed(Listener& listener, std::string server, DWORD retryMs)
    : m_listener(listener), m_server(std::move(server)), m_retryMs(retryMs) {}

void MarketFeed::Serve(CWaitable& wake, DWORD longest) {
    std::vector<CWaitable*> objects{&wake};
    m_wire.AddWaitables(objects, true);
    const uint64_t now = TickCount64();
    WaitAny(objects, DWORD(std::min<uint64_t>(m_due > now ? m_due - now : 0, longest)));
    m_wire.Serve(true);
    if (!m_live.empty()) m_listener.OnLive(std::exchange(m_live, {}));
    if (TickCount64() < m_due) return;
    if (m_wire.IsOpen())
        OnSilence();
    else
        Dial();
}

void MarketFeed::Dial() {
    m_due = kNever;
    m_peer = std::make_shared<std::string>();
    m_wire.Dial([dial = DialMarket(m_server, MarketPort::Line), peer = m_peer](CStreamSocket& socket) {
        Address address;
        if (!dial(socket) || !socket.GetPeerName(address.host, address.port)) return false;
        *peer = Format("%s:%d", address.host, address.port);
        return true;
    });
}

void MarketFeed::OnWire(Wire::Event event, std::span<const uint8_t> bytes) {
    if (event == Wire::Event::Failed || event == Wire::Event::Lost) return OnBroken();
    m_pinged = false;
    m_due = TickCount64() + kQuietMs;
    if (event == Wire::Event::Opened)
        Greet();
    else
        m_line.Receive(bytes);
}

// Live headlines are followed before any history is asked for, so that none falls between the two.
void MarketFeed::Greet() {
    m_line.Follow("NEWS\tlive", [this](std::string_view row) { TakeRow(row, m_live); });
    const auto facts = std::make_shared<MarketFacts>(MarketFacts{.storyFolder = "http://" + *m_peer + "/story/"});
    m_line.Ask("NEWS\tservices", [facts](Answer& answer) { facts->sources = CodesAndNames(answer); });
    m_line.Ask("NEWS\tcategories", [this, facts](Answer& answer) {
        facts->categories = CodesAndNames(answer);
        m_connected = true;
        m_listener.OnConnected(*facts);
    });
}

void MarketFeed::OnSilence() {
    if (m_pinged) {
        m_wire.Close();
        return OnBroken();
    }
    m_pinged = true;
    m_due = TickCount64() + kPatienceMs;
    m_line.Ask("PING", [](Answer&) {});
}

void MarketFeed::OnBroken() {
    m_line.Reset();
    m_due = TickCount64() + m_retryMs;
    if (!m_live.empty()) m_listener.OnLive(std::exchange(m_live, {}));
    if (std::exchange(m_connected, false)) m_listener.OnLost();
}

// The market's own filters know neither case nor whole words, so it is asked for all, and the queries choose.
void MarketFeed::AskHistory(std::optional<int64_t> age, std::function<void(std::vector<Headline>)> done) {
    if (!m_connected) return;
    m_line.Ask(Format("NEWS\tlist\t\t\t\t\t%d\t%s", INT32_MAX, age ? std::to_string(*age) : ""), [done = std::move(done)](Answer& answer) {
        std::vector<Headline> headlines;
        ForEachRow(answer.rows, [&](std::string_view row) { TakeRow(row, headlines); });
        done(std::move(headlines));
    });
}

} // namespace mardrel
