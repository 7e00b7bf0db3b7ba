// The document behind charts and other market views. What is opened is no file but an expression, which the view asks for.
#pragma once
#include "platform/ui/include/Document.h"

class EDocument : public CDocument {
public:
    BOOL OnNewDocument() override; // has the first view initialise itself
    BOOL OnOpenDocument(const std::string& expression) override;
    void SetPathName(const std::string&, BOOL) override {}
    const std::string& GetExpression() const { return m_expression; }

private:
    std::string m_expression;
};
