// What the plain page and the recorder share, having no engine to do it for them: a history, and a source text that can be changed.
#pragma once
#include "platform/ui/web/WebPage.h"

#include <QTimer>

class SimplePage : public WebPage {
public:
    explicit SimplePage(WebSite& site);

    void Navigate(const QUrl& address) override { Follow(address, false); }
    void Go(int steps) override;
    void Stop() override;
    void SetHtml(const QString& html) override;
    void SetElementHtml(const QString& id, const QString& html) override;
    void ReadHtml(std::function<void(const QString&)> take) override { take(m_html); }

protected:
    virtual void Load(const QUrl& address) = 0; // ends in Arrive, Fail or MoveOn, unless it is cancelled
    virtual void CancelLoad() {}
    virtual QString Show(const QString& html, const QUrl& address) = 0; // answers the title

    void Follow(const QUrl& address, bool clicked);
    void MoveOn(const QUrl& address); // the server has named another address
    void Arrive(const QString& html);
    void Fail(const std::string& why);
    void ShowAgain() { Show(m_html, Current()); }
    QUrl Current() const { return m_history.empty() ? BlankAddress() : m_history[m_place]; }

    WebSite& m_site;

private:
    void Begin(const QUrl& address);
    void Report();

    std::vector<QUrl> m_history;
    size_t m_place = 0;
    QString m_html, m_title;
    std::string m_failure;
    int m_redirects = 0;
    QTimer m_report; // the end of a load is told from the loop
};
