// What shows the pages of a CWebView: the engine, plain HTML or the recorder. Each is a widget's owner and reports to its site.
#pragma once
#include "platform/ui/include/WebView.h"

#include <QString>
#include <QUrl>

class QPrinter;
class QWidget;

// The view as its page sees it. It keeps the rules and the state that all makers share, and tells the listener.
class WebSite {
public:
    virtual const WebOptions& Options() const = 0;
    [[nodiscard]] virtual bool MayNavigate(const QUrl& address, bool clicked) = 0; // true: a load is under way
    [[nodiscard]] virtual bool TakeClick() = 0; // has the user just clicked into the page? Each click answers once
    virtual void Loaded(const QUrl& address) = 0;
    virtual void Failed(const QUrl& address, const std::string& why) = 0;
    virtual void Abandoned() = 0; // the load has ended and left the page as it was
    virtual void Hovered(const QUrl& link) = 0;
    virtual void Titled(const QString& title) = 0;
    virtual void HistoryChanged(bool back, bool forward) = 0;

protected:
    ~WebSite() = default;
};

struct WebSearch {
    QString text;
    bool down = true, matchCase = false, wholeWord = false;
};

class WebPage {
public:
    virtual ~WebPage() = default;
    virtual QWidget* Widget() = 0;

    virtual void Navigate(const QUrl& address) = 0;
    virtual void Go(int steps) = 0; // -1 back, 1 forward, 0 the same page again
    virtual void Stop() = 0;
    virtual void SetHtml(const QString& html) = 0;
    virtual void SetElementHtml(const QString& id, const QString& html) = 0;

    virtual bool HasFieldFocus() const { return false; } // characters typed now belong to a field of the page
    virtual void SelectAll() {}
    virtual bool HasSelection() const { return false; }
    virtual void Copy() {}
    virtual void Find(const WebSearch&, std::function<void(bool found)>) {}
    virtual void ReadHtml(std::function<void(const QString&)>) {}
    [[nodiscard]] virtual bool Print(QPrinter&) { return false; }
    virtual int ContentHeight() const { return 0; }
    virtual std::vector<WebLink> Links() const { return {}; }
};

// Nobody can listen on port 0, and a page that the engine seeks there leaves its view useless.
inline bool IsWebAddress(const QUrl& address) {
    return (address.scheme() == u"http" || address.scheme() == u"https") && address.port() != 0;
}
// Such an address holds its content, or names some that the page has made: nothing is fetched for it.
inline bool IsInlineAddress(const QUrl& address) {
    return address.scheme() == u"data" || address.scheme() == u"blob" || address.scheme() == u"about";
}
inline QUrl BlankAddress() { return QUrl(QLatin1String(CWebView::kBlank)); }

// What the engine's module exports under this name.
constexpr char kEnginePageMaker[] = "MakeEnginePage";
using EnginePageMaker = WebPage*(WebSite& site, QWidget* parent);
