#include "quillmod/quotes/SymbolValidator.h"

#include "outside/tolbrin/tolbrin.h"
#include "quillmod/include/Quillmod.h"

#include <cstring>
#include <utility>

bool IsSymbolValid(const char* symbol) {
    constexpr size_t kLongestSymbol = 23;
    return symbol && std::strlen(symbol) <= kLongestSymbol && tolbrin::CheckSymbol(symbol) == 0;
}

SymbolValidator::SymbolValidator(std::string symbol, Quillmod* manager, ISymbolValidatorListener* listener)
    : m_symbol(std::move(symbol)), m_manager(manager), m_listener(listener) {}

SymbolValidator::~SymbolValidator() {
    if (m_quote) m_manager->UnsubscribeQuote(m_quote, this);
}

IQuote* SymbolValidator::Start() { return m_quote = m_manager->SnapQuote(m_symbol.c_str(), this, 1); }

void SymbolValidator::OnQuoteUpdate(IQuote*) { Answer(1, 0); }
void SymbolValidator::OnQuoteError(IQuote*, int code) { Answer(0, code); }

void SymbolValidator::Answer(int valid, int code) {
    if (!std::exchange(m_answered, true) && m_listener) m_listener->OnSymbolValidated(valid, code);
}
