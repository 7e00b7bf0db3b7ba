// The share server's hot lists as packets of the in-process server.
#pragma once
#include "client/web/MyHotlistMgr.h"

void SendTopList(int list, const std::vector<MyHotlistMgr::Row>& rows); // from any thread
