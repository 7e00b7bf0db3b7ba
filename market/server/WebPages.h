// The pages that web views, help menus and stories of the suite find at the market; protocol.md lists them.
#pragma once
#include "market/server/WebRequest.h"

void ServePage(const WebRequest& request, Peer& peer, Market& market);
