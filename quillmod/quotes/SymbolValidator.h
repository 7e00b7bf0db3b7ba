// Does the data service know a symbol? A quick look at the text, and a question to the quote feed that is answered once.
#pragma once
#include "quillmod/include/IQuote.h"

#include <string>

class Quillmod;

bool IsSymbolValid(const char* symbol);

class ISymbolValidatorListener {
public:
    virtual void OnSymbolValidated(int valid, int code) = 0;

protected:
    ~ISymbolValidatorListener() = default;
};

// Its owner deletes it, but never inside the answer: hand it to a DeleteDeferredCall there.
class SymbolValidator : public IQuoteListener {
public:
    SymbolValidator(std::string symbol, Quillmod* manager, ISymbolValidatorListener* listener);
    SymbolValidator(const SymbolValidator&) = delete;
    SymbolValidator& operator=(const SymbolValidator&) = delete;
    virtual ~SymbolValidator();
    IQuote* Start();
    void OnQuoteUpdate(IQuote* quote) override;
    void OnQuoteError(IQuote* quote, int code) override;

private:
    void Answer(int valid, int code);
    std::string m_symbol;
    Quillmod* m_manager;
    ISymbolValidatorListener* m_listener;
    IQuote* m_quote = nullptr;
    bool m_answered = false;
};
