#include "platform/ui/web/engine/EngineProfile.h"

#include "platform/ui/web/WebPage.h"

#include <QApplication>
#include <QPalette>
#include <QPointer>
#include <QQuickWindow>
#include <QWebEngineProfile>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>

#include <unistd.h>

namespace {

QWebEngineProfile* s_profile = nullptr;
std::vector<QPointer<QObject>> s_views;

class OnlyWeb : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        const QUrl address = request.requestUrl();
        if (!IsWebAddress(address)) return request.block(!IsInlineAddress(address));
        // The address of a page can hold a password, so another server learns no more than where the page came from.
        const QUrl from = request.initiator();
        if (from.host() != address.host() || from.port() != address.port()) request.setHttpHeader("Referer", from.toEncoded());
    }
};

// The engine reads all this once, when it starts.
void Prepare() {
    QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software); // with OpenGL it aborts where there is none
    QByteArray flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS") + " --disable-gpu --disable-background-networking --log-level=3";
    if (QApplication::palette().base().color().lightnessF() < 0.5) flags += " --force-dark-mode"; // pages that have a dark form use it
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", flags.trimmed());
    if (geteuid() == 0) qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // as root it would end the program instead
}

// The engine's page for a failed load would show the whole address. It can't be switched off, as nothing else tells such a load from one
// that was given up.
QWebEngineScript ErrorPageHider() {
    QWebEngineScript script;
    script.setSourceCode(QStringLiteral("if (location.protocol == 'chrome-error:') document.documentElement.replaceChildren()"));
    script.setInjectionPoint(QWebEngineScript::DocumentReady);
    script.setWorldId(QWebEngineScript::ApplicationWorld);
    script.setRunsOnSubFrames(true);
    return script;
}

void End() {
    for (const QPointer<QObject>& view : std::exchange(s_views, {})) delete view;
    delete std::exchange(s_profile, nullptr);
}

} // namespace

QWebEngineProfile& EngineProfile() {
    if (s_profile) return *s_profile;
    Prepare();
    s_profile = new QWebEngineProfile;
    s_profile->setUrlRequestInterceptor(new OnlyWeb(s_profile));
    QWebEngineSettings& settings = *s_profile->settings();
    for (const auto attribute : {QWebEngineSettings::LocalContentCanAccessFileUrls, QWebEngineSettings::JavascriptCanOpenWindows,
                                 QWebEngineSettings::PluginsEnabled, QWebEngineSettings::FocusOnNavigationEnabled})
        settings.setAttribute(attribute, false);
    s_profile->scripts()->insert(ErrorPageHider());
    qAddPostRoutine(End); // runs before the engine's own, which was added earlier
    return *s_profile;
}

void EndBeforeEngine(QObject& view) {
    std::erase(s_views, nullptr);
    s_views.push_back(&view);
}
