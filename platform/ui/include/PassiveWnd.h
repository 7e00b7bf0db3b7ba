// A window on the desktop that never takes the keyboard, even when clicked: for buttons, and for notices that come while the user types.
#pragma once
#include "platform/ui/include/Wnd.h"

class CPassiveWnd : public CWnd {
protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};
