// Answers message boxes before they are shown: where nobody would see them, and in tests.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <string>

using MessageBoxHook = std::function<bool(const std::string& text, UINT type, int& answer)>; // true: `answer` is given back
void SetMessageBoxHook(MessageBoxHook hook);
int AnswerOfNobody(UINT type); // the one that changes least, for a hook in place of somebody who isn't there
