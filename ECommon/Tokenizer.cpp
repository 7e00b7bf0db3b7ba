#include "ECommon/Tokenizer.h"

#include <algorithm>

CTokenizer::CTokenizer(const char* text, const char* delimiters) : m_text(text ? text : "") { SetDelimiters(delimiters); }

void CTokenizer::SetDelimiters(const char* delimiters) {
    m_delims.reset();
    m_delims.set(0);
    for (; delimiters && *delimiters; ++delimiters) m_delims.set(static_cast<unsigned char>(*delimiters));
}

void CTokenizer::SetPosition(int offset) { m_position = size_t(std::clamp(offset, 0, int(m_text.size()))); }

char* CTokenizer::NextToken(int n) { return Next(n, false); }
char* CTokenizer::NextTokenOutsideParens(int n) { return Next(n, true); }

char* CTokenizer::Next(int n, bool parens) {
    const size_t start = m_position;
    size_t end = m_text.size();
    int depth = 0;
    for (; m_position < m_text.size(); ++m_position) {
        const char c = m_text[m_position];
        if (parens && c == '(') {
            ++depth;
            continue;
        }
        if (parens && c == ')') {
            depth = std::max(depth - 1, 0);
            continue;
        }
        if (depth > 0 || !IsDelimiter(&c) || n-- > 1) continue;
        end = m_position++;
        m_text[end] = 0;
        break;
    }
    const size_t shortest = end == m_text.size() ? m_shortestLast : 1;
    if (end - start >= shortest) return &m_text[start];
    return m_bReturnEmpty ? &m_text[m_text.size()] : nullptr;
}
