// Names of computers are looked up on threads of their own, since a dead name server answers only after many seconds.
#pragma once
#include <functional>
#include <string>

// Calls back with the dotted address, "" when there is none: at once for addresses and this computer's own name, else from a thread.
void ResolveLater(const std::string& name, std::function<void(const std::string& address)> found);
