// What this program shows the others: its top-level windows, and the requests that it answers. The first of them starts the bus.
#pragma once
#include "platform/core/bus/BusLink.h"
#include "platform/core/include/Bus.h"

namespace Published {
std::vector<TopLevelWindow> Windows();
bool Has(HWND window);
bool IsVisible(HWND window);
std::string ProgramId(); // "" while nothing is shown
void End();              // with the application object

// On the GUI thread.
ByteWriter AnswerCall(HWND window, BusCall call, std::span<const uint8_t> arguments);
bool TakesInput(HWND window); // false behind a dialog
ByteWriter AnswerRequest(const std::string& name, const std::string& text);
} // namespace Published
