#include "client/bridge/TopListRequests.h"

#include "client/bridge/AdapterSession.h"
#include "client/transport/EServer.h"
#include "client/transport/Messages.h"
#include "client/web/WebData.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bytes.h"

namespace {

enum Action : uint8_t { kUnsubscribe = 0, kSubscribe = 2 };
constexpr uint8_t kCatalogue = 255; // in the place of a list's number
constexpr size_t kLargestList = 2000;

// Rows that don't fit are left out, and a text is cut to what its length byte can tell.
std::vector<uint8_t> ListPacket(uint8_t type, uint8_t list, ETime time, std::span<const std::string> texts, uint8_t textsPerRow,
                                size_t largest) {
    constexpr size_t kHeadSize = 8;
    std::string body;
    uint8_t rows = 0;
    for (; !texts.empty() && rows < UINT8_MAX; texts = texts.subspan(textsPerRow), ++rows) {
        std::string row;
        for (const std::string& text : texts.first(textsPerRow))
            row += char(std::min<size_t>(text.size(), UINT8_MAX)) + text.substr(0, UINT8_MAX);
        if (kHeadSize + body.size() + row.size() > largest) break;
        body += row;
    }
    ByteWriter out;
    out.U8(type);
    out.U8(list);
    out.U32(time.GetValue());
    out.U8(rows);
    out.U8(textsPerRow);
    std::vector<uint8_t> packet = out.Release();
    packet.insert(packet.end(), body.begin(), body.end());
    return packet;
}

void ServeTopList(EServer& server, std::span<const uint8_t> packet) {
    if (packet.size() < 3) return;
    const uint8_t action = packet[1], list = packet[2];
    MyHotlistMgr& lists = TheWebData().shareServer;
    if (action == kSubscribe && list == kCatalogue)
        server.Answer(std::span<const uint8_t>(ListPacket(KWOMSG_TOPNLIST, kCatalogue, {}, lists.GetListNames(), 1, UINT16_MAX)));
    else if (action == kSubscribe)
        lists.Subscribe(list);
    else if (E_ASSERT(action == kUnsubscribe))
        lists.Unsubscribe(list);
}
const RequestHandler s_topLists(KWOMSG_TOPNLIST_ZENTRIK, ServeTopList);

} // namespace

void SendTopList(int list, const std::vector<MyHotlistMgr::Row>& rows) {
    std::vector<std::string> texts;
    for (const auto& row : rows) texts.insert(texts.end(), {row.symbol, row.value});
    AdapterSession& session = TheSession();
    session.RunOnGuiThread([&session, list, texts] { // where the server's time is known
        const auto packet = ListPacket(KWOMSG_TOPNLIST_ZENTRIK, uint8_t(list), session.GetServerETime(), texts, 2, kLargestList);
        session.ReceiveLocal(std::span<const uint8_t>(packet));
    });
}
