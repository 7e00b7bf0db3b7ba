// Requests of the in-process server for lists: option chains, futures, industry groups.
#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/bridge/MyChainListener.h"
#include "client/refdata/Symbology.h"
#include "client/transport/EServer.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr size_t kPacketSize = 30000;

void ServeChain(const SymbolListRequest& request) {
    const std::string key = Format("%d__%08X", request.setType, request.pOperator);
    if (MyListener* old = ChainListeners().Find(key)) ChainListeners().Remove(old);
    ChainListeners().SetListenerForInternalSymbolBasedKey(
        key, std::make_unique<MyChainListener>(request.setType, request.argument, request.pOperator,
                                               "Created in EServer at " + ETime::GetNowText()));
    ChainListeners().Find(key)->Subscribe();
}

// A group's number names its file in the folder of industry groups.
void ServeIndustryGroup(const SymbolListRequest& request) {
    std::vector<std::string> symbols;
    std::string name = TheSession().GetIndustryGroupName(ParseInt(request.argument)), text;
    std::erase_if(name, [](char c) { return c == '/' || c == '\\'; });
    std::replace(name.begin(), name.end(), ',', '_');
    if (!name.empty() && ReadWholeFile(PathJoin(Globals().m_sIndustryGroupsPath, name + ".txt"), text))
        for (const std::string& line : Split(text, '\n'))
            if (std::string internal; Symbology::UserSymbolToInternalSymbol(Trim(line).c_str(), internal))
                symbols.push_back(Symbology::InternalSymbolToUserSymbol(internal.c_str()));
    SendSymbolList(request.setType, request.pOperator, symbols);
}

void ServeSymbolList(EServer&, std::span<const uint8_t> packet) {
    SymbolListRequest request;
    if (!request.Read(packet) || !E_ASSERT(request.pOperator)) return;
    request.argument.resize(std::min(request.argument.size(), request.argument.find('\0')));
    if (request.argument.empty()) return;
    switch (request.setType) {
    case kStockOptions:
    case kFutureOptions:
    case kFutures: return ServeChain(request);
    case kIndustryGroups: return ServeIndustryGroup(request);
    case kOptionables: return SendSymbolList(request.setType, request.pOperator, {}); // no feed lists them
    default: E_ASSERT(!"a kind of list that nobody knows");
    }
}
const RequestHandler s_lists(KWOMSG_SYMBOL_LIST_ZENTRIK, ServeSymbolList);

} // namespace

void SendSymbolList(uint8_t setType, OpId op, const std::vector<std::string>& symbols) {
    SymbolListAnswer answer;
    answer.setType = setType;
    answer.pOperator = op;
    size_t size = 0;
    const auto send = [&] {
        if (!answer.symbols.empty()) TheSession().ReceiveLocal(answer);
        answer.symbols.clear();
        size = 0;
    };
    for (const std::string& symbol : symbols) {
        if (size + symbol.size() > kPacketSize) send();
        size += symbol.size() + 1;
        answer.symbols.push_back(symbol);
    }
    send();
    answer.closing = 1;
    TheSession().ReceiveLocal(answer);
}
