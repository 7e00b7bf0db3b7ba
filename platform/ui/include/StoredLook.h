// Places and fonts that come from a file or the registry, held to what can be shown.
#pragma once
#include "platform/ui/include/WndTypes.h"

// These move a place back into the area or onto the desktop, wholly or by 50 pixels.
void EnsureRectVisible(CRect& rect, const CRect& area, bool whole);
void EnsurePlacementVisible(WINDOWPLACEMENT& placement, bool whole);

class CWnd;
void ShowAsStored(CWnd& frame, WINDOWPLACEMENT placement); // wholly on the desktop, and never minimized

LOGFONT SafeFont(LOGFONT font);
