#include "market/pages/Page.h"

#include "market/rules/Exchange.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Xml.h"

namespace {

// Colours stand in the two media rules only, so that a view that knows neither keeps those of its palette.
constexpr char kStyle[] = R"(
body { font: 13px/1.5 'Open Sans', 'Noto Sans', sans-serif; margin: 14px 18px; }
main { display: block; max-width: 760px; }
h1 { font-size: 19px; font-weight: 600; margin: 0; }
h2 { font-size: 13px; font-weight: 600; margin: 18px 0 4px; }
p { margin: 8px 0; }
a { text-decoration: none; }
a:hover { text-decoration: underline; }
table { border-collapse: collapse; margin-top: 8px; }
td, th { padding: 4px 12px 4px 0; border-bottom: 1px solid var(--line); }
th { font-weight: normal; }
th, .q, .note { color: var(--quiet); }
.q, .r { white-space: nowrap; }
.subject { margin: 0 0 12px; }
footer { display: block; margin-top: 20px; font-size: 12px; }
::-webkit-scrollbar { width: 10px; height: 10px; }
::-webkit-scrollbar-thumb { background: #8885; background-clip: padding-box; border: 2px solid transparent; border-radius: 5px; }
::-webkit-scrollbar-corner { background: none; }
:root { color-scheme: light dark; }
@media (prefers-color-scheme: light) {
  html { background: #fff; color: #1d2329; --line: #e3e5e8; --quiet: #62676c; }
  a { color: #2468d8; } .up { color: #0f8a5f; } .down { color: #d43a4a; }
}
@media (prefers-color-scheme: dark) {
  html { background: #15181c; color: #e4e7eb; --line: #2e3339; --quiet: #a5a8ad; }
  a { color: #6ea3f5; } .up { color: #3fb68b; } .down { color: #f0616d; }
}
)";

// The content is swapped in place, so that the page keeps its scroll position. Below the top, the first line in view stays where it is. At
// the top a new line pushes the others down: a hand that was on its way to one, or rested on it, means that one. When the market is gone, a
// reload lets the window find it.
constexpr char kRenewal[] = R"(<script>
const now = () => performance.now(), isNear = (a, b) => Math.hypot(a.x - b.x, a.y - b.y) < 5;
let hand = {x: 0, y: 0, began: 0, moved: 0}, press = {}, swap = {};
addEventListener('mousemove', ({x, y}) => hand = {x, y, began: now() - hand.moved < 300 ? hand.began : now(), moved: now()});
addEventListener('mousedown', ({x, y}) => press = {x, y, time: now()});
addEventListener('scroll', () => swap = {}); // he sees where they are
addEventListener('click', event => {
  if (!swap.links || !event.detail) return;
  const since = press.time - swap.time, hasSetOutSince = hand.began > swap.time + 200 && !isNear(press, swap.hand);
  if (since > 700 || (since > 400 && hasSetOutSince)) return; // he has seen it
  event.preventDefault();
  const meant = swap.links.find(({place}) => press.x >= place.left && press.x < place.right && press.y >= place.top && press.y < place.bottom);
  [...document.links].find(link => link.href == meant?.href)?.click();
}, true);
const rowOf = node => (node?.closest ? node : node?.parentElement)?.closest('main tr');
const placeInRow = (node, offset) => {
  const row = rowOf(node), link = row?.querySelector('a'), path = [];
  if (!link) return () => null;
  for (let at = node; at != row; at = at.parentNode) path.unshift([...at.parentNode.childNodes].indexOf(at));
  return () => {
    const again = rowOf([...document.links].find(({href}) => href == link.href));
    const found = again && path.reduce((at, index) => at?.childNodes[index], again);
    return found && [found, Math.min(offset, found.length ?? found.childNodes.length)];
  };
};
setInterval(() => fetch(location.href).then(answer => answer.arrayBuffer()).then(bytes => {
  const text = new TextDecoder(document.characterSet).decode(bytes);
  const shown = document.querySelector('main'), fresh = new DOMParser().parseFromString(text, 'text/html').querySelector('main');
  if (fresh.innerHTML == shown.innerHTML) return;
  const links = () => [...shown.querySelectorAll('a')], topOf = link => link.getBoundingClientRect().top;
  const first = scrollY > 0 && links().find(link => topOf(link) >= 0), place = first && topOf(first);
  swap = {time: now(), hand, links: links().map(link => ({href: link.href, place: link.getBoundingClientRect()}))};
  const marked = getSelection(), {anchorNode, anchorOffset, focusNode, focusOffset} = marked;
  const ends = marked.isCollapsed ? [] : [placeInRow(anchorNode, anchorOffset), placeInRow(focusNode, focusOffset)];
  shown.innerHTML = fresh.innerHTML;
  const [begin, end] = ends.map(find => find());
  if (begin && end) marked.setBaseAndExtent(...begin, ...end); // he is about to copy it
  const again = first && links().find(link => link.href == first.href);
  if (again) scrollBy(0, topOf(again) - place);
}).catch(() => location.reload()), 2000);
</script>)";

std::string CellHtml(const Cell& cell) {
    const std::string text = XmlEscaped(cell.text);
    if (!cell.link.empty()) return Format("<a href=\"%s\">%s</a>", XmlEscaped(cell.link), text);
    return cell.sign ? Format("<span class=\"%s\">%s</span>", cell.sign > 0 ? "up" : "down", text) : text;
}

std::string RowHtml(const char* tag, std::string_view columns, const Row& row) {
    std::string html = "<tr>";
    for (size_t i = 0; i < std::min(row.size(), columns.size()); ++i)
        html +=
            Format("<%s class=\"%c\" align=\"%s\">%s</%s>", tag, columns[i], columns[i] == 'r' ? "right" : "left", CellHtml(row[i]), tag);
    return html + "</tr>\n";
}

std::string Formatted(const char* format, int64_t time) {
    std::tm parts{};
    UtcTime(time, parts);
    return FormatTime(format, parts);
}

} // namespace

Cell Cell::Signed(double value, const char* format) {
    Cell cell((value > 0 ? "+" : "") + Format(format, value));
    cell.sign = (value > 0) - (value < 0);
    return cell;
}

Page::Page(std::string title, const std::string& subject) : m_title(std::move(title)) {
    m_body = Format("<h1>%s</h1>\n", XmlEscaped(m_title));
    if (!subject.empty()) m_body += Format("<p class=\"note subject\">%s</p>\n", XmlEscaped(subject));
}

void Page::Heading(const std::string& text) { m_body += Format("<h2>%s</h2>\n", XmlEscaped(text)); }
void Page::Paragraph(const std::string& text) { m_body += Format("<p>%s</p>\n", XmlEscaped(text)); }
void Page::Preformatted(std::string_view text) { m_body += Format("<pre>%s</pre>\n", XmlEscaped(text)); }

void Page::Links(const Row& links) {
    m_body += "<p>";
    for (const Cell& link : links) m_body += (&link == &links.front() ? "" : " &middot; ") + CellHtml(link);
    m_body += "</p>\n";
}

void Page::Table(std::string_view columns, const Row& heads, const std::vector<Row>& rows, const std::string& none) {
    if (rows.empty()) return Paragraph(none);
    m_body += "<table width=\"100%\">\n";
    if (!heads.empty()) m_body += RowHtml("th", columns, heads);
    for (const Row& row : rows) m_body += RowHtml("td", columns, row);
    m_body += "</table>\n";
}

// Two facts a line, the first half on the left.
void Page::Facts(const std::vector<Row>& facts) {
    std::vector<Row> lines(facts.begin(), facts.begin() + (std::ssize(facts) + 1) / 2);
    for (size_t i = lines.size(); i < facts.size(); ++i) {
        Row& line = lines[i - lines.size()];
        line.insert(line.end(), {"", facts[i][0], facts[i][1]});
    }
    Table("qrlqr", {}, lines);
}

std::string Page::Html() const {
    return Format(
        "<!DOCTYPE html>\n<html><head><title>%s</title><style>%s</style></head><body><main>\n%s"
        "<footer><p class=\"note\">Computed by the sample market. Nothing on this page is real.</p></footer></main>%s</body></html>\n",
        XmlEscaped(m_title), kStyle, m_body, m_renews ? kRenewal : "");
}

std::string DayText(int day) { return Formatted("%b %#d, %Y", int64_t(day) * kSecondsPerDay); }

std::string TimeText(int64_t time) {
    const Exchange& newYork = Exchanges()[0];
    return Formatted("%b %#d %H:%M", time + newYork.OffsetOn(newYork.DayAt(time)));
}

std::string CountText(int64_t count) {
    std::string text = std::to_string(count);
    for (auto at = std::ssize(text) - 3; at > (count < 0); at -= 3) text.insert(size_t(at), ",");
    return text;
}
