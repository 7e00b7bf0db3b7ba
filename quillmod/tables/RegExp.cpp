#include "quillmod/tables/RegExp.h"

#include "platform/core/include/Characters.h"
#include "quillmod/base/Logging.h"

#include <algorithm>
#include <memory>

static constexpr std::string_view kSpecial = "^$.[()|?+*\\";
static constexpr int kDeepest = 4000;     // steps inside each other: longer texts than any symbol
static constexpr int kMostTries = 100000; // of one match: a pattern like "(a|.)*x" doubles them with every letter

// Reads the pattern into a tree, then writes the program from its end to its start, so that every step knows what follows it.
class RegExpCompiler {
public:
    explicit RegExpCompiler(std::string_view pattern) : m_pattern(pattern) {}

    bool Run(std::vector<CRegExp::Node>& program, int& first) {
        Alternatives all;
        if (!ReadAlternatives(all, false)) return false;
        Add({CRegExp::Node::kEnd});
        first = Write(all, 0);
        program = std::move(m_program);
        return true;
    }

private:
    using Node = CRegExp::Node;
    struct Atom;
    using Sequence = std::vector<Atom>;
    using Alternatives = std::vector<Sequence>;
    struct Atom {
        enum Kind { kTextStart, kTextEnd, kLiteral, kCharacters, kGroup } kind;
        std::string literal;
        CRegExp::Characters characters;
        int group = 0;
        std::unique_ptr<Alternatives> inner;
        char repeat = 0;
        bool hasWidth = true; // can't match nothing
    };

    static bool Fail(const char* reason) {
        TraceMessage("%s\n", reason);
        return false;
    }
    char Peek() const { return m_at < m_pattern.size() ? m_pattern[m_at] : '\0'; }
    bool AtEnd() const { return m_at >= m_pattern.size(); }
    static bool IsRepeat(char c) { return c == '*' || c == '+' || c == '?'; }

    bool ReadAlternatives(Alternatives& out, bool inGroup) {
        for (;;) {
            Sequence sequence;
            while (!AtEnd() && Peek() != '|' && Peek() != ')') {
                Atom atom{};
                if (!ReadAtom(atom) || !ReadRepeat(atom)) return false;
                sequence.push_back(std::move(atom));
            }
            out.push_back(std::move(sequence));
            if (Peek() != '|') break;
            ++m_at;
        }
        if (inGroup && AtEnd()) return Fail("unterminated ()");
        if (!inGroup && !AtEnd()) return Fail("unmatched ()");
        return true;
    }

    bool ReadAtom(Atom& atom) {
        const char c = m_pattern[m_at++];
        switch (c) {
        case '^':
        case '$':
            atom.kind = c == '^' ? Atom::kTextStart : Atom::kTextEnd;
            atom.hasWidth = false;
            return true;
        case '.':
            atom.kind = Atom::kCharacters;
            atom.characters.set();
            return true;
        case '[': atom.kind = Atom::kCharacters; return ReadSet(atom.characters);
        case '(': return ReadGroup(atom);
        case '*':
        case '+':
        case '?': return Fail("?+* follows nothing");
        case '\\':
            if (AtEnd()) return Fail("trailing \\");
            atom.kind = Atom::kLiteral;
            atom.literal = m_pattern[m_at++];
            return true;
        }
        size_t end = std::min(m_pattern.find_first_of(kSpecial, m_at), m_pattern.size());
        if (end > m_at && end < m_pattern.size() && IsRepeat(m_pattern[end])) --end; // only the last character is repeated
        atom.kind = Atom::kLiteral;
        atom.literal = m_pattern.substr(m_at - 1, end - m_at + 1);
        m_at = end;
        return true;
    }

    bool ReadSet(CRegExp::Characters& characters) {
        const bool others = Peek() == '^';
        if (others) ++m_at;
        for (bool first = true; !AtEnd() && (first || Peek() != ']'); first = false) {
            const uint8_t from = uint8_t(m_pattern[m_at++]);
            uint8_t to = from;
            if (Peek() == '-' && m_at + 1 < m_pattern.size() && m_pattern[m_at + 1] != ']') {
                to = uint8_t(m_pattern[m_at + 1]);
                m_at += 2;
            }
            if (from > to) return Fail("invalid [] range");
            for (int c = from; c <= to; ++c) characters.set(size_t(c));
        }
        if (AtEnd()) return Fail("unmatched []");
        ++m_at;
        if (others) characters.flip();
        return true;
    }

    bool ReadGroup(Atom& atom) {
        if (m_groups == CRegExp::kGroups - 1) return false;
        atom.kind = Atom::kGroup;
        atom.group = ++m_groups;
        atom.inner = std::make_unique<Alternatives>();
        if (!ReadAlternatives(*atom.inner, true)) return false;
        ++m_at;
        atom.hasWidth = std::all_of(atom.inner->begin(), atom.inner->end(), [](const Sequence& sequence) {
            return std::any_of(sequence.begin(), sequence.end(), [](const Atom& inner) { return inner.hasWidth; });
        });
        return true;
    }

    bool ReadRepeat(Atom& atom) {
        if (!IsRepeat(Peek())) return true;
        atom.repeat = m_pattern[m_at++];
        if (!atom.hasWidth && atom.repeat != '?') return Fail("*+ operand could be empty");
        if (IsRepeat(Peek())) return Fail("nested *?+");
        atom.hasWidth = atom.repeat == '+';
        return true;
    }

    int Add(Node node) {
        m_program.push_back(std::move(node));
        return int(m_program.size()) - 1;
    }

    int Write(const Alternatives& alternatives, int next) {
        int first = -1;
        for (auto each = alternatives.rbegin(); each != alternatives.rend(); ++each) {
            int at = next;
            for (auto atom = each->rbegin(); atom != each->rend(); ++atom) at = WriteRepeated(*atom, at);
            first = first < 0 ? at : Add({Node::kBranch, at, first});
        }
        return first;
    }

    int WriteRepeated(const Atom& atom, int next) {
        if (atom.repeat == 0) return WriteOnce(atom, next);
        if (atom.repeat == '?') return Add({Node::kBranch, WriteOnce(atom, next), next});
        if (atom.kind == Atom::kLiteral || atom.kind == Atom::kCharacters) {
            Node node{Node::kRepeat, next, -1, atom.repeat == '+' ? 1 : 0, INT32_MAX};
            node.characters = atom.characters;
            for (char c : atom.literal) node.characters.set(uint8_t(c));
            return Add(std::move(node));
        }
        const int loop = Add({Node::kBranch, 0, next});
        const int body = WriteOnce(atom, loop);
        m_program[size_t(loop)].next = body;
        return atom.repeat == '+' ? body : loop;
    }

    int WriteOnce(const Atom& atom, int next) {
        switch (atom.kind) {
        case Atom::kTextStart: return Add({Node::kTextStart, next});
        case Atom::kTextEnd: return Add({Node::kTextEnd, next});
        case Atom::kLiteral: {
            Node node{Node::kLiteral, next};
            node.literal = atom.literal;
            return Add(std::move(node));
        }
        case Atom::kCharacters: {
            Node node{Node::kRepeat, next, -1, 1, 1};
            node.characters = atom.characters;
            return Add(std::move(node));
        }
        case Atom::kGroup: break;
        }
        const int close = Add({Node::kClose, next, -1, atom.group});
        return Add({Node::kOpen, Write(*atom.inner, close), -1, atom.group});
    }

    std::string_view m_pattern;
    size_t m_at = 0;
    int m_groups = 0;
    std::vector<Node> m_program;
};

class RegExpMatcher {
public:
    RegExpMatcher(CRegExp& expression, std::string_view text, size_t start) : m_expression(expression), m_text(text), m_start(start) {}

    bool Run() {
        std::fill(std::begin(m_expression.m_groups), std::end(m_expression.m_groups), CRegExp::Group());
        return !m_expression.m_program.empty() && Match(m_expression.m_first, m_start);
    }

private:
    using Node = CRegExp::Node;

    // The groups note their ends on the way back from a match, so one inside a repetition tells of its last round.
    bool Match(int index, size_t at) {
        if (m_depth == kDeepest || m_tries == kMostTries) return false;
        ++m_tries;
        ++m_depth;
        const bool matches = Walk(index, at);
        --m_depth;
        return matches;
    }

    bool Walk(int index, size_t at) {
        for (;;) {
            const Node& node = m_expression.m_program[size_t(index)];
            switch (node.kind) {
            case Node::kEnd: m_expression.m_groups[0] = {0, int(at - m_start)}; return true;
            case Node::kTextStart:
                if (at != 0) return false;
                break;
            case Node::kTextEnd:
                if (at != m_text.size()) return false;
                break;
            case Node::kLiteral:
                if (m_text.compare(at, node.literal.size(), node.literal) != 0) return false;
                at += node.literal.size();
                break;
            case Node::kRepeat: {
                size_t count = 0;
                while (at + count < m_text.size() && count < size_t(node.most) && node.characters.test(uint8_t(m_text[at + count])))
                    ++count;
                if (count < size_t(node.number)) return false;
                for (; count > size_t(node.number); --count)
                    if (MayFollow(node.next, at + count) && Match(node.next, at + count)) return true;
                at += count;
                break;
            }
            case Node::kBranch:
                if (Match(node.next, at)) return true;
                index = node.other;
                continue;
            case Node::kOpen:
            case Node::kClose: {
                if (!Match(node.next, at)) return false;
                CRegExp::Group& group = m_expression.m_groups[node.number];
                int& noted = node.kind == Node::kOpen ? group.start : group.end;
                if (noted < 0) noted = int(at - m_start);
                return true;
            }
            }
            index = node.next;
        }
    }

    bool MayFollow(int index, size_t at) const { // spares most of the tries behind ".*"
        const Node& node = m_expression.m_program[size_t(index)];
        return node.kind != Node::kLiteral || (at < m_text.size() && m_text[at] == node.literal[0]);
    }

    CRegExp& m_expression;
    std::string_view m_text;
    size_t m_start;
    int m_depth = 0, m_tries = 0;
};

bool CRegExp::Compile(std::string_view pattern) { return RegExpCompiler(pattern).Run(m_program, m_first); }

int CRegExp::MatchAt(std::string_view text) { return RegExpMatcher(*this, text, 0).Run(); }

int CRegExp::Search(std::string_view text) {
    m_found.reset();
    if (m_program.empty()) TraceMessage("No regular expression provided yet.\n");
    for (size_t start = 0; start <= text.size() && !m_program.empty(); ++start) {
        if (!RegExpMatcher(*this, text, start).Run()) continue;
        m_found = text.substr(start, size_t(GetMatchLength()));
        return int(start);
    }
    return -1;
}

std::optional<std::string> CRegExp::Substitute(std::string_view text) const {
    if (!m_found) return {};
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        const char next = i + 1 < text.size() ? text[i + 1] : '\0';
        int group = -1;
        if (text[i] == '&')
            group = 0;
        else if (text[i] == '\\' && IsDigit(next))
            group = next - '0';
        if (group >= 0) {
            const Group& found = m_groups[group];
            if (found.start >= 0 && found.end > found.start) out += m_found->substr(size_t(found.start), size_t(found.end - found.start));
            if (group > 0 || text[i] == '\\') ++i;
        } else {
            if (text[i] == '\\' && (next == '\\' || next == '&')) ++i;
            out += text[i];
        }
    }
    return out;
}
