// The page of tests: it fetches nothing and shows nothing.
#pragma once
#include "platform/qt.h"
#include "platform/ui/web/SimplePage.h"

#include <QWidget>

class RecordedPage : public SimplePage, public WebRecorder {
public:
    RecordedPage(WebSite& site, QWidget* parent) : SimplePage(site), m_widget(new QWidget(parent)) {}
    QWidget* Widget() override { return m_widget; }

    void Find(const WebSearch& search, std::function<void(bool)>) override { commands.push_back({WebCommand::Find, FromQt(search.text)}); }

    void Click(const std::string& address) override { Follow(Current().resolved(QUrl(ToQt(address))), true); }
    void Redirect(const std::string& address) override { MoveOn(QUrl(ToQt(address))); }
    void Hover(const std::string& address) override { m_site.Hovered(QUrl(ToQt(address))); }
    void SetTitle(const std::string& title) override { m_site.Titled(ToQt(title)); }
    void FailLoad() override { Fail("The server does not answer."); }

private:
    void Load(const QUrl& address) override {
        addresses.push_back(address.toEncoded().toStdString());
        Arrive({});
    }
    QString Show(const QString& text, const QUrl&) override {
        html = FromQt(text);
        return {};
    }

    QWidget* m_widget;
};
