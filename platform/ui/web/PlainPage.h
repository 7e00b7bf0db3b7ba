// Shows HTML with the toolkit's rich text, in the palette's colours. It runs nothing and loads nothing but the page itself.
#pragma once
#include "platform/ui/web/SimplePage.h"

class QTextBrowser;

class PlainPage : public SimplePage {
public:
    PlainPage(WebSite& site, QWidget* parent);
    ~PlainPage() override;
    QWidget* Widget() override;

    void SelectAll() override;
    bool HasSelection() const override;
    void Copy() override;
    void Find(const WebSearch& search, std::function<void(bool)> done) override;
    bool Print(QPrinter& printer) override;
    int ContentHeight() const override;
    std::vector<WebLink> Links() const override;

private:
    class Browser;
    class Fetch;
    void Load(const QUrl& address) override;
    void CancelLoad() override;
    QString Show(const QString& html, const QUrl& address) override;

    QTextBrowser* m_browser;
    std::unique_ptr<Fetch> m_fetch;
};

// The file's content if the address names one inside the folder, by whatever links.
std::optional<QByteArray> ReadFileWithin(const std::string& folder, const QUrl& address);
