// Requests of the in-process server that quote adapters answer, and their way over the host's queue to the GUI thread.
#include "client/bridge/AdapterSession.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/bridge/WorkItems.h"
#include "client/include/ArkwellClient.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "client/transport/EClientThread.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace {

std::string CreatedNow(const char* by) { return std::string("Created in ") + by + " at " + ETime::GetNowText(); }

void ServeSymbolInfo(EServer&, std::span<const uint8_t> packet) {
    SymbolInfoRequest request;
    if (!request.Read(packet) || request.symbol.empty()) return;
    const std::string& requested = request.symbol;
    std::string exchange, symbol;
    Symbology::SplitExchangeAndSymbol(requested, exchange, symbol);

    MyQuoteListener* listener = nullptr;
    if (const char* official = TheRefData().officialSymbols.GetString(requested.c_str()); official && *official)
        listener = QuoteListeners().LookupListenerForInternalSymbol(official + 1);
    if (!listener)
        listener =
            &QuoteListeners().FindOrMake(symbol, [&] { return std::make_unique<MyQuoteListener>(symbol, 0, CreatedNow("EServer")); });

    auto subscriber = std::make_unique<QSubscriber>();
    subscriber->kind = QSubscriber::SymbolInfo;
    subscriber->m_pMyQuoteListener = listener;
    subscriber->m_eaServerSymbol = listener->GetServerKey();
    subscriber->m_szCreationEvent = "SymbolInfo";
    subscriber->requested = requested;
    TheSession().PostItem(kItemSymbolInfo, intptr_t(subscriber.release()));
}

void ServeSnapshot(EServer&, std::span<const uint8_t> packet) {
    SnapshotRequest request;
    if (!request.Read(packet) || !E_ASSERT(request.pOperator)) return;
    if (!request.key) request.key = TheRefData().serverKeys.AddZentrikAtom(request.symbol.c_str(), 0);
    auto subscriber = std::make_unique<QSubscriber>();
    subscriber->kind = QSubscriber::Snapshot;
    subscriber->m_hUpdate = request.yUpdate;
    subscriber->m_yDelayedInverted = request.yDelay;
    subscriber->m_eaServerSymbol = request.key;
    subscriber->chunkMask = request.yChunk;
    subscriber->m_szCreationEvent = "Snapshot";
    subscriber->m_pOperator = request.pOperator;
    QuoteListeners().GetAdapter(request.key).AddSnapshotRequest(std::move(subscriber));
}

// The same adapters serve those who want real-time and those who want delayed data, so both must have gone.
void ServeHalt(EServer&, std::span<const uint8_t> packet) {
    HaltRequest request;
    if (!E_ASSERT(packet.size() == 6) || !request.Read(packet) || !request.key) return;
    const auto isWanted = [&](int list) { return TheSession().IsWanted(request.key, list); };
    if (request.kind != kDepthList && (isWanted(kRealTimeList) || isWanted(kDelayedList))) return;
    for (ListenerMap* map : ListenerMap::All()) map->Halt(request.key, request.kind);
}

const RequestHandler s_symbolInfo(KWOMSG_SYMBOLINFO_ZENTRIK, ServeSymbolInfo);
const RequestHandler s_snapshot(KWOMSG_SNAPSHOT_ZENTRIK, ServeSnapshot);
const RequestHandler s_halt(KWOMSG_HALTRTDATA_ZENTRIK, ServeHalt);

// An adapter of an item may have gone while the item was on its way.
MyListener* FindAdapter(uintptr_t data) {
    auto* adapter = reinterpret_cast<MyListener*>(data);
    for (const ListenerMap* map : ListenerMap::All())
        if (map->Contains(adapter)) return adapter;
    return nullptr;
}

void AskSymbolInfo(std::unique_ptr<QSubscriber> subscriber) {
    MyQuoteListener* listener = subscriber->m_pMyQuoteListener;
    if (!QuoteListeners().Contains(listener))
        listener = &QuoteListeners().FindOrMake(subscriber->requested, [&] {
            return std::make_unique<MyQuoteListener>(subscriber->requested, subscriber->m_eaServerSymbol, CreatedNow("a work item"));
        });
    listener->AddSymbolInfoRequest(std::move(subscriber));
}

} // namespace

void HandleWorkItem(EClientThread& session, uintptr_t code, uintptr_t data) {
    switch (code) {
    case kItemSymbolInfo: return AskSymbolInfo(std::unique_ptr<QSubscriber>(reinterpret_cast<QSubscriber*>(data)));
    case kItemSubscribeAnew:
        if (MyListener* adapter = FindAdapter(data)) {
            adapter->Unsubscribe();
            adapter->Subscribe();
        }
        return;
    case kItemSendAnew:
        if (MyListener* adapter = FindAdapter(data)) adapter->Refresh();
        return;
    case kItemServerRequest: {
        const std::unique_ptr<std::vector<uint8_t>> request(reinterpret_cast<std::vector<uint8_t>*>(data));
        session.ServeRequest(*request);
        return;
    }
    default: E_ASSERT(!"a work item that nobody knows");
    }
}
