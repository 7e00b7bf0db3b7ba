// The few pages that web views, help menus and stories of the suite find at the market: see kPages.
#pragma once
#include "market/server/Peer.h"

void ServePage(Peer& peer, Market& market); // reads one request, answers it and ends the connection
