// The document behind charts and other market views. What is opened is no file but an expression, which the view asks for.
#pragma once
#include "platform/ui/include/Document.h"

class EDocument : public CDocument {
public:
    BOOL OnNewDocument() override; // has the first view initialise itself
    BOOL OnOpenDocument(const std::string& expression) override;
    void SetPathName(const std::string&, BOOL) override {}
    BOOL CanCloseFrame(CFrameWnd* frame) override; // asks before the user's entries go, which only the workspace has
    const std::string& GetExpression() const { return m_expression; }

protected:
    virtual std::string NameEntries() const { return ""; } // "quote sheet holds comments"; empty when there are none

private:
    std::string m_expression;
};
