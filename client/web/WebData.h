// What the session keeps of the web services. It is never destroyed, since operators let go of it while the process ends.
#pragma once
#include "client/web/MyHotlistMgr.h"
#include "client/web/SectorIndustryListRequester.h"
#include "client/web/ServerDefinedFieldsStore.h"

struct WebData {
    ServerDefinedFieldsStore fields;
    SectorIndustryListRequester sectors;
    MyHotlistMgr shareServer;

    void OnLogon();
    void Stop(); // ends all requests and threads
};

WebData& TheWebData();
