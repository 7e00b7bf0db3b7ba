// The market stands in for the maker's report server: crash reports and archives of usage statistics go to reports/ in the suite folder.
#pragma once
#include "market/server/WebRequest.h"

void ReceiveReport(const WebRequest& request, Peer& peer); // answers 200 only when the file stands
