// A window on the desktop that leaves the keyboard where it is: for buttons, and for notices that come while the user types. Those that lie
// above all windows take it when they are clicked.
#pragma once
#include "platform/ui/include/Wnd.h"

class CPassiveWnd : public CWnd {
public:
    bool HasKeys() const; // since it was clicked

protected:
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
};
