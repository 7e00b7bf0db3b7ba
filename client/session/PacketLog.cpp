#include "client/session/PacketLog.h"

#include "ECommon/Globals.h"
#include "client/transport/Messages.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr uint8_t kLiveUpdates[] = {KWOMSG_BASALE,
                                    KWOMSG_BASALE2,
                                    KWOMSG_BASALE_ZENTRIK,
                                    KWOMSG_BASALEC_DELAY_UPDATE,
                                    KWOMSG_BASALEC_RT_UPDATE,
                                    KWOMSG_LEVELII_UPDATE,
                                    KWOMSG_LEVELII_UPDATE_ZENTRIK};
constexpr size_t kBytesPerLine = 32;

const char* NameOf(uint8_t type) {
    const MessageRow* row = FindMessage(type);
    return row ? row->name : "message";
}

} // namespace

std::string PacketLog::Received(const CGlobals& settings, std::span<const uint8_t> packet) {
    if (settings.m_bLog_No_Messages || !settings.m_bLog_All_Messages || std::ranges::count(kLiveUpdates, packet[0])) return "";
    return Format("%s Rcvd %s (%d), %d bytes", IsZentrikMessage(packet[0]) ? "Zent" : "Ak", NameOf(packet[0]), packet[0], packet.size());
}

std::vector<std::string> PacketLog::Damaged(const CGlobals& settings, std::span<const uint8_t> packet) {
    std::vector<std::string> lines = {Format("Dropped a damaged %s of %d bytes", NameOf(packet[0]), packet.size())};
    if (settings.m_bLog_No_Messages || !settings.m_bLog_HexDump) return lines;
    const size_t shown = std::min(packet.size(), size_t(std::max(settings.m_nHexDumpMaxBytes, 0)));
    for (size_t i = 0; i < shown; ++i) {
        if (i % kBytesPerLine == 0) lines.push_back(Format("%04X:", i));
        lines.back() += Format(" %02X", packet[i]);
    }
    return lines;
}
