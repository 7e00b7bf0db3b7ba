#include "client/web/WebData.h"

void WebData::OnLogon() {
    sectors.requestSectorList();
    shareServer.TakeAccount();
}

void WebData::Stop() {
    fields.provider().stop();
    sectors.stop();
    shareServer.Stop();
    NetworkLib::NetworkLibHolder::shutdown();
}

WebData& TheWebData() {
    static WebData& data = *new WebData;
    return data;
}
