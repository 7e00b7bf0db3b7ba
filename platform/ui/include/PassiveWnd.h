// A window on the desktop that never takes the keyboard, not even when it is clicked: for notices that come while the user types.
#pragma once
#include "platform/ui/include/Wnd.h"

class CPassiveWnd : public CWnd {
protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};
