// Two arrows that step the number in the field before them.
#pragma once
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/Edit.h"

class SpinPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    void Created() override;
    void Step(int direction); // 1 up, -1 down
    int Typed() const;        // the number in the field, in range
    void Show(int position);
    void SetBuddy(CWnd* edit);
    UINT ColorKind() const override { return CTLCOLOR_BTN; }

    HWND buddy = 0;
    int low = 100, high = 0; // a range never set runs backwards
    int position = 0, step = 1;
};
