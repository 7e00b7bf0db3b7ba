// The head of an HTTP request, which may come on any of the market's ports.
#pragma once
#include "market/server/Peer.h"

#include <optional>

struct WebRequest {
    std::string head;    // without the empty line that ends it
    std::string address; // as the request line has it

    std::string Path() const { return address.substr(0, address.find_first_of("?&")); } // some clients append values without a "?"
    std::string Query(std::string_view name) const;                                     // decoded; "" when it is missing
    std::string Header(std::string_view name) const;                                    // "" when it is missing
};

std::optional<WebRequest> ReadWebRequest(Peer& peer); // what follows the head stays in the peer's input

// False when the input doesn't begin like one; else it has been answered, and the connection is to be ended.
bool ServeWebRequest(Peer& peer, Market& market);
