// Items of message 18050 that the host hands back, so that the data-manager library is only used on the GUI thread.
#pragma once
#include <cstdint>

class EClientThread;

void HandleWorkItem(EClientThread& session, uintptr_t code, uintptr_t data);
