// Cuts a text into tokens at a set of delimiter characters. Tokens live as long as the tokenizer.
#pragma once
#include <bitset>
#include <string>

class CTokenizer {
public:
    CTokenizer(const char* text, const char* delimiters);
    CTokenizer(const CTokenizer&) = delete;
    CTokenizer& operator=(const CTokenizer&) = delete;

    void SetDelimiters(const char* delimiters);
    bool IsDelimiter(const char* character) const { return m_delims[static_cast<unsigned char>(*character)]; }
    void SetReturnEmpty(bool on) { m_bReturnEmpty = on; } // at the end, and for an empty token: "" in place of null
    int GetPosition() const { return int(m_position); }
    void SetPosition(int offset);

    char* NextToken(int n = 1);              // up to the n-th delimiter from here
    char* NextTokenOutsideParens(int n = 1); // delimiters inside round brackets don't count

protected:
    size_t m_shortestLast = 1; // a last token of fewer characters counts as none

private:
    char* Next(int n, bool parens);
    std::string m_text;
    size_t m_position = 0;
    bool m_bReturnEmpty = false;
    std::bitset<256> m_delims;
};
