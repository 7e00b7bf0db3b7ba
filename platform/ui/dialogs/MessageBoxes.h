// Message boxes and beeps, which the rooms below ask for.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <string>

void StartMessageBoxes();
constexpr char kAnswerProperty[] = "answer"; // of each button

// Tests and drivers answer boxes before they are shown: `answer` is given back when this says true.
using MessageBoxHook = std::function<bool(const std::string& text, UINT type, int& answer)>;
void SetMessageBoxHook(MessageBoxHook hook);
