// Requests of the in-process server for history and live updates: which adapter serves them. Its key tells which requests share one.
#include "client/bridge/AdapterSession.h"
#include "client/bridge/HistoryAnswer.h"
#include "client/bridge/MyBarListener.h"
#include "client/bridge/MyTicSetListener.h"
#include "client/refdata/RefData.h"
#include "client/transport/EServer.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"

namespace {

template <class T, class... A>
void Serve(MyListenerMap<T>& listeners, const std::string& key, const EdbRequest& request, const std::string& symbol, OpId op, A... more) {
    T& listener = listeners.FindOrMake(key, [&] {
        return std::make_unique<T>(symbol.substr(1), request.eaServerSymbol, op, "Created in EServer at " + ETime::GetNowText(), more...);
    });
    listener.AddRequest(request);
    listener.Subscribe();
}

bool ServeKind(const EdbRequest& request, const std::string& symbol) {
    const int minutes = request.wResolution, delayed = request.yDelayed;
    const OpId op = request.pOperator;
    if (request.edbType == EDBT_BASALE && minutes == 0) {
        const std::string filter = request.filter ? request.filter->GetKeyText() : "";
        Serve(TicSetListeners(), Format("%s__%d__%s__%08X", symbol, delayed, filter, op), request, symbol, op);
    } else if (request.edbType == EDBT_SUMMARY && minutes == 0) {
        Serve(DailyBarListeners(), Format("%s__%d__%d", symbol, minutes, delayed), request, symbol, 0);
    } else if (request.edbType == EDBT_SUMMARY || request.edbType == EDBT_TRACE) {
        Serve(MinuteBarListeners(), Format("%s__%d__%d__%08X", symbol, minutes, delayed, op), request, symbol, op, std::max(minutes, 1));
    } else {
        return E_ASSERT(!"a kind of history that nobody serves");
    }
    return true;
}

void ServeHistory(EServer&, std::span<const uint8_t> packet) {
    EdbRequest request;
    if (!request.Read(packet)) return E_LOG("Dropped a damaged history request of %d bytes", int(packet.size()));
    UxServerKeys& keys = TheRefData().serverKeys;
    if (!request.eaServerSymbol) request.eaServerSymbol = keys.AddZentrikAtom(request.symbol.c_str(), 0);
    const char* internal = keys.GetSymbol(request.eaServerSymbol);
    const bool isSymbol = internal && internal[0] && internal[1] && E_ASSERT(*internal != '=');
    if (!isSymbol || !ServeKind(request, internal)) const HistoryAnswer nothing(TheSession(), request);
}

const RequestHandler s_history(KWOMSG_EDBDATA_ZENTRIK, ServeHistory);

} // namespace
