// The editor over a cell. The keys that end editing go to its parent.
#pragma once
#include "ravolt/base/InPlaceEdit.h"

class CQuoteEdit : public CInPlaceEdit {
public:
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    int OnMouseActivate(CWnd*, UINT, UINT) override { return MA_ACTIVATE; }

private:
    void Finish() override { DestroyWindow(); }
};
