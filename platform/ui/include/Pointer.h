// Pointers that are put together from pictures.
#pragma once
#include "platform/ui/include/Pictures.h"

#include <span>

struct PointerPart {
    const char* picture;
    CPoint at;
};
// In the pictures' own colours, with a white rim so that it shows on any ground. It lives until the program ends.
CCursor* ComposePointer(std::span<const PointerPart> parts, CPoint hotSpot);
