// The few pages that web views, help menus and stories of the suite find at the market: see kPages.
#pragma once
#include "market/server/WebRequest.h"

void ServePage(const WebRequest& asked, Peer& peer, Market& market);
