#include "platform/ui/controls/RtfReader.h"

#include "platform/core/include/Characters.h"
#include "platform/qt.h"
#include "platform/ui/drawing/ToolkitDC.h"

#include <QTextCursor>
#include <QTextDocument>

#include <algorithm>
#include <cstring>
#include <map>
#include <vector>

namespace {

int ToPixels(int twips) { return twips / 15; } // 1440 an inch, 96 dots

class Reader {
public:
    Reader(std::string_view text, QTextDocument& document) : m_text(text), m_cursor(&document) {}

    void Read() {
        while (m_at < m_text.size()) {
            const char c = m_text[m_at++];
            switch (c) {
            case '{': m_outer.push_back(m_now); break;
            case '}':
                Flush();
                if (m_now.where == Fonts && !m_plain.empty()) m_plain.clear();
                if (!m_outer.empty()) m_now = m_outer.back(), m_outer.pop_back();
                break;
            case '\\': Control(); break;
            case '\r':
            case '\n': break;
            default: Put(QChar(ToQt(std::string_view(&c, 1))[0]), c);
            }
        }
        Flush();
    }

private:
    enum Where { Body, Fonts, Nowhere };
    struct State {
        Where where = Body;
        bool bold = false, italic = false, underline = false;
        int font = 0, halfPoints = 24, left = 0, right = 0;
    };

    void Put(QChar shown, char plain) {
        if (m_skip > 0)
            --m_skip;
        else if (m_now.where == Body)
            m_run += shown;
        else if (m_now.where == Fonts && plain != ';')
            m_plain += plain;
        else if (m_now.where == Fonts)
            m_faces[m_now.font] = std::exchange(m_plain, {});
    }

    void Flush() {
        if (m_run.isEmpty()) return;
        QTextCharFormat format;
        LOGFONT face;
        const std::string& name = m_faces[m_now.font];
        name.copy(face.lfFaceName, sizeof face.lfFaceName - 1);
        QFont font = ToolkitFont(CFont(face)); // the face that stands for this name here
        font.setPixelSize(std::clamp(m_now.halfPoints, 6, 600) * 2 / 3);
        font.setBold(m_now.bold);
        font.setItalic(m_now.italic);
        font.setUnderline(m_now.underline);
        format.setFont(font);
        m_cursor.insertText(std::exchange(m_run, {}), format);
    }

    void Paragraph() {
        QTextBlockFormat format;
        format.setLeftMargin(ToPixels(m_now.left));
        format.setRightMargin(ToPixels(m_now.right));
        m_cursor.mergeBlockFormat(format);
    }

    void Control() {
        if (m_at >= m_text.size()) return;
        const char first = m_text[m_at];
        if (!IsLetter(first)) {
            ++m_at;
            if (first == '\'') {
                const char c = char(Hex() * 16 + Hex());
                Put(ToQt(std::string_view(&c, 1))[0], c);
            } else if (first == '~')
                Put(QChar(0xA0), ' ');
            else if (first == '*')
                m_now.where = Nowhere; // for readers that know more
            else if (first == '\\' || first == '{' || first == '}')
                Put(QLatin1Char(first), first);
            return;
        }
        const size_t start = m_at;
        while (m_at < m_text.size() && IsLetter(m_text[m_at])) ++m_at;
        const std::string_view word = m_text.substr(start, m_at - start);
        const size_t number = m_at;
        if (m_at < m_text.size() && m_text[m_at] == '-') ++m_at;
        while (m_at < m_text.size() && IsDigit(m_text[m_at])) ++m_at;
        const bool given = m_at > number;
        const int value = ParseInt(m_text.substr(number, m_at - number));
        if (m_at < m_text.size() && m_text[m_at] == ' ') ++m_at;
        Apply(word, given, value);
    }

    void Apply(std::string_view word, bool given, int value) {
        const bool on = !given || value;
        if (word == "fonttbl")
            m_now.where = Fonts;
        else if (word == "colortbl" || word == "stylesheet" || word == "info" || word == "pict")
            m_now.where = Nowhere;
        else if (word == "par" || word == "line") {
            Flush();
            if (m_now.where != Body) return;
            Paragraph();
            word == "par" ? m_cursor.insertBlock() : m_cursor.insertText(QString(QChar::LineSeparator));
        } else if (word == "tab")
            Put(u'\t', '\t');
        else if (word == "u") {
            Put(QChar(ushort(value)), '?');
            m_skip = 1; // what older readers show instead
        } else {
            Flush();
            if (word == "b")
                m_now.bold = on;
            else if (word == "i")
                m_now.italic = on;
            else if (word == "ul")
                m_now.underline = on;
            else if (word == "ulnone")
                m_now.underline = false;
            else if (word == "f")
                m_now.font = value;
            else if (word == "fs")
                m_now.halfPoints = value;
            else if (word == "li")
                m_now.left = value;
            else if (word == "ri")
                m_now.right = value;
            else if (word == "pard")
                m_now.left = m_now.right = 0;
            else if (word == "plain")
                m_now.bold = m_now.italic = m_now.underline = false, m_now.halfPoints = 24;
            if (word == "li" || word == "ri") Paragraph();
        }
    }

    int Hex() {
        const char c = m_at < m_text.size() ? m_text[m_at++] : '0';
        return IsDigit(c) ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : c >= 'A' && c <= 'F' ? c - 'A' + 10 : 0;
    }

    std::string_view m_text;
    size_t m_at = 0;
    QTextCursor m_cursor;
    QString m_run;
    std::string m_plain;
    std::map<int, std::string> m_faces;
    State m_now;
    std::vector<State> m_outer;
    int m_skip = 0;
};

} // namespace

void ReadRtf(std::string_view text, QTextDocument& document) {
    document.clear();
    if (const char* end = static_cast<const char*>(std::memchr(text.data(), 0, text.size())))
        text = text.substr(0, size_t(end - text.data()));
    if (!text.starts_with("{\\rtf")) return document.setPlainText(ToQt(text));
    Reader(text, document).Read();
}
