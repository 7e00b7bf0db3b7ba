// Turns the symbol part of a request into the texts of a composite symbol, which has several names and stands for a chain of contracts.
#pragma once
#include <string>

class CompositeItem;

class MapSymbol_FindTagOrChain {
public:
    MapSymbol_FindTagOrChain() = default;
    MapSymbol_FindTagOrChain(const char* symbol, int flags) { Set(symbol, flags); }

    bool Set(const char* symbol, int flags); // asks the session's composite symbols unless flags is 0; true when one of them fits
    void Init(const char* symbol, int flags);
    int MapCompositeItem(CompositeItem* item); // the session offers its items in order; the first that fits wins

    // Valid while the object converts to true. The interval part of the request follows the chain and the full front.
    const char* getOutChain() const { return Text(m_outChain); }
    const char* getOutFront() const { return Text(m_outFront); }
    const char* getFullOutFront() const { return Text(m_fullOutFront); }
    unsigned getOutChainLength() const { return unsigned(m_outChain.size()); }
    unsigned getOutFrontLength() const { return unsigned(m_outFront.size()); }
    unsigned getFullOutFrontLength() const { return unsigned(m_fullOutFront.size()); }
    const char* GetName(int which) const; // 1 the first name, 2 the second, 3 the second with the interval, 4 the third ("-": none)

    operator bool() const { return m_found != 0; }
    operator unsigned long() const { return (unsigned long)m_found; }
    operator const char*() const { return m_name.c_str(); }

private:
    const char* Text(const std::string& text) const { return m_found ? text.c_str() : nullptr; }
    static size_t FindIntervalComma(const std::string& text); // the first comma outside brackets, or npos

    std::string m_symbol, m_suffix; // the suffix begins with the comma
    int m_requestFlag = 0;
    int m_found = 0;
    std::string m_outChain, m_outFront, m_fullOutFront;
    std::string m_name, m_firstName, m_nameWithInterval, m_thirdName;
};
