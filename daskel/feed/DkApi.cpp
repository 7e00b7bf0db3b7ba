#include "daskel/feed/DkApi.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "outside/hemtok/hemtok.h"
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kLogLevel = 1, kProxyKind = 5;
constexpr uint32_t kProxyFlag = 2;
constexpr size_t kReplySize = 390, kReplyTextSize = 128;

std::array<char, 26> ProgramBlock() {
    std::array<char, 26> block{};
    ByteWriter out(block.data(), block.size());
    out.Text("Daskel", 14);
    out.U16(uint16_t(ParseInt(LoadString(texts::BuildNumber))));
    std::vector<std::string> date = Split(LoadString(texts::BuildDate), '/');
    date.resize(3);
    out.U8(uint8_t(ParseInt(date[0])));
    out.U8(uint8_t(ParseInt(date[1])));
    out.U16(uint16_t(ParseInt(date[2])));
    out.TextZ(LoadString(texts::BuildWord));
    return block;
}

} // namespace

CDkApi::CDkApi() {
    uint8_t reply[kReplySize] = {};
    m_attached = tolbrin::Attach(tolbrin::kDataManagerCode, ProgramBlock().data(), reply) == tolbrin::kOk;
    if (!m_attached) return;
    m_libraryText = ByteReader(reply, sizeof reply).Text(kReplyTextSize);
    m_proxyLibraryText = Format("%s %s", GetHemtokVersion(), GetHemtokBuildDate());
    tolbrin::SetLog(kLogLevel, (Options().StartFolder() + "dktolbrin.log").c_str(), kLogLevel, -1);
}

CDkApi::~CDkApi() {
    if (m_attached) tolbrin::Detach();
}

// Also without a proxy the library is told, or it would go on using one that has been switched off.
uint32_t PassProxyToLibrary() {
    ProxySettings proxy = ReadProxySettings();
    if (!proxy.use) proxy = {};
    tolbrin::SetProxy(proxy.host.c_str(), proxy.port, kProxyKind, proxy.user.c_str(), proxy.password.c_str());
    return proxy.use ? kProxyFlag : 0;
}
