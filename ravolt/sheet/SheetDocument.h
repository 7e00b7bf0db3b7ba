// The document of a quote sheet. Only the workspace has the user's positions and comments, so their window asks before it goes.
#pragma once
#include "ravolt/base/Document.h"

class SheetDocument : public EDocument {
public:
    BOOL CanCloseFrame(CFrameWnd* frame) override;

protected:
    virtual std::string NameEntries() const; // "quote sheet holds comments"; empty when there are none
};
