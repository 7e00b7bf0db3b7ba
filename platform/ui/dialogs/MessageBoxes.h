// Message boxes and beeps, which the rooms below ask for.
#pragma once
#include "platform/ui/include/MessageBoxHook.h"

void StartMessageBoxes();
constexpr char kAnswerProperty[] = "answer"; // of each button
