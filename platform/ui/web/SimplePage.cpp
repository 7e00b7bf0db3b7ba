#include "platform/ui/web/SimplePage.h"

#include <QRegularExpression>

namespace {

constexpr int kMostRedirects = 10;

// Puts `inner` between the tags of the element with that id.
bool ReplaceInside(QString& html, const QString& id, const QString& inner) {
    constexpr auto kAnyCase = QRegularExpression::CaseInsensitiveOption;
    const QString opening = QStringLiteral(R"(<(\w+)[^<>]*\sid=(["']?)%1\2(\s[^<>]*)?>)").arg(QRegularExpression::escape(id));
    const QRegularExpressionMatch element = QRegularExpression(opening, kAnyCase).match(html);
    if (!element.hasMatch()) return false;
    const int start = element.capturedEnd();
    auto tags = QRegularExpression(QStringLiteral(R"(<(/?)%1\b)").arg(element.captured(1)), kAnyCase).globalMatch(html, start);
    for (int depth = 1; tags.hasNext();) {
        const QRegularExpressionMatch tag = tags.next();
        depth += tag.capturedLength(1) ? -1 : 1;
        if (depth > 0) continue;
        html.replace(start, tag.capturedStart() - start, inner);
        return true;
    }
    return false;
}

} // namespace

SimplePage::SimplePage(WebSite& site) : m_site(site) {
    m_report.setSingleShot(true);
    QObject::connect(&m_report, &QTimer::timeout, [this] { Report(); });
}

void SimplePage::Follow(const QUrl& address, bool clicked) {
    if (!m_site.MayNavigate(address, clicked)) return;
    if (m_history.empty() || address != Current()) {
        if (!m_history.empty()) m_history.resize(m_place + 1);
        m_history.push_back(address);
        m_place = m_history.size() - 1;
    }
    Begin(address);
}

void SimplePage::Go(int steps) {
    const size_t place = m_place + size_t(steps);
    if (place >= m_history.size() || !m_site.MayNavigate(QUrl(m_history[place]), false) || place >= m_history.size()) return;
    m_place = place;
    Begin(Current());
}

void SimplePage::Begin(const QUrl& address) {
    m_report.stop();
    CancelLoad();
    m_redirects = 0;
    Load(address);
}

void SimplePage::MoveOn(const QUrl& address) {
    if (++m_redirects > kMostRedirects) return Fail("The server redirects without end.");
    if (!IsWebAddress(address)) return Fail("The server redirects to something that is no web page.");
    if (!m_site.MayNavigate(address, false)) return m_site.Abandoned();
    if (!m_history.empty()) m_history[m_place] = address;
    Load(address);
}

void SimplePage::Stop() {
    m_report.stop();
    CancelLoad();
    m_site.Abandoned();
}

void SimplePage::SetHtml(const QString& html) {
    CancelLoad();
    m_history.clear();
    m_place = 0;
    Arrive(html);
}

void SimplePage::SetElementHtml(const QString& id, const QString& html) {
    if (ReplaceInside(m_html, id, html)) ShowAgain();
}

void SimplePage::Arrive(const QString& html) {
    m_html = html;
    m_title = Show(m_html, Current());
    m_failure.clear();
    m_report.start();
}

void SimplePage::Fail(const std::string& why) {
    Arrive({});
    m_failure = why;
}

void SimplePage::Report() {
    m_site.HistoryChanged(m_place > 0, m_place + 1 < m_history.size());
    m_site.Titled(m_title);
    m_failure.empty() ? m_site.Loaded(Current()) : m_site.Failed(Current(), std::string(m_failure));
}
