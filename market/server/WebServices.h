// What the market serves over HTTPS to its accounts: hot lists, and the content service with fields and sectors. See protocol.md.
#pragma once
#include "market/server/WebRequest.h"

void ServeWebService(Peer& peer, Market& market); // one request; the connection is to be ended after it
