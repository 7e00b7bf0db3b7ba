// Requests of the in-process server for history and live updates: which adapter serves them.
#include "client/bridge/HistoryAnswer.h"
#include "client/bridge/MyTicSetListener.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"

namespace {

void ServeTicks(const EdbRequest& request, const std::string& symbol) {
    const std::string filter = request.filter ? request.filter->GetKeyText() : "";
    const std::string key = Format("%s__%d__%s__%08X", symbol, int(request.yDelayed), filter, request.pOperator);
    MyTicSetListener& listener = TicSetListeners().FindOrMake(key, [&] {
        return std::make_unique<MyTicSetListener>(symbol.substr(1), request.eaServerSymbol, request.pOperator,
                                                  "Created in EServer at " + ETime::GetNowText());
    });
    listener.AddRequest(request);
    listener.Subscribe();
}

void ServeHistory(EServer&, std::span<const uint8_t> packet) {
    EdbRequest request;
    if (!request.Read(packet)) return E_LOG("Dropped a damaged history request of %d bytes", int(packet.size()));
    if (!request.eaServerSymbol) request.eaServerSymbol = TheRefData().serverKeys.AddZentrikAtom(request.symbol.c_str(), 0);
    const char* internal = TheRefData().serverKeys.GetSymbol(request.eaServerSymbol);
    if (!internal || !internal[0] || !internal[1] || !E_ASSERT(*internal != '=')) {
        const HistoryAnswer nothing(KwoMain::Instance(), request);
        return;
    }
    if (request.edbType == EDBT_BASALE && request.wResolution == 0) return ServeTicks(request, internal);
    const HistoryAnswer nothing(KwoMain::Instance(), request);
    E_ASSERT(!"a kind of history that nobody serves");
}

const RequestHandler s_history(KWOMSG_EDBDATA_ZENTRIK, ServeHistory);

} // namespace
