// One web page of the market while it is put together. All texts are escaped here; tables are plain enough for a view without an engine.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

struct Cell {
    Cell(std::string text, std::string link = "") : text(std::move(text)), link(std::move(link)) {}
    Cell(const char* text) : text(text) {}
    static Cell Signed(double value, const char* format); // with its sign, and in the colour of that

    std::string text, link;
    int sign = 0;
};
using Row = std::vector<Cell>;

class Page {
public:
    // The title names the kind of page, as a window adds the symbol to it. The subject is whom it is about.
    explicit Page(std::string title, const std::string& subject = "");

    void Heading(const std::string& text);
    void Paragraph(const std::string& text);
    void Links(const Row& links);
    // One letter a column: 'l' text, 'r' a number, 'q' quiet text that doesn't wrap. Without rows, the page says `none` instead.
    void Table(std::string_view columns, const Row& heads, const std::vector<Row>& rows, const std::string& none = "");
    void Facts(const std::vector<Row>& facts); // each a name and its value
    void Preformatted(std::string_view text);
    void RenewItself() { m_renews = true; }

    std::string Html() const;
    bool found = true; // false: the answer's status says so

private:
    std::string m_title, m_body;
    bool m_renews = false;
};

std::string DayText(int day);       // "Mar 7, 2012"
std::string TimeText(int64_t time); // "Mar 7 10:30", in New York
std::string CountText(int64_t count);
