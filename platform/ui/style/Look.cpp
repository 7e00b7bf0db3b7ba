// Palette and font of the application, and how they follow the desktop.
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QFile>
#include <QFontDatabase>
#include <QImage>
#include <QPalette>
#include <QToolTip>

#include <cstdlib>

bool UsesFixedColors() {
    return std::getenv("RAVOLT_LOOK") || std::getenv("RAVOLT_DRIVE") || QGuiApplication::platformName() == QLatin1String("offscreen");
}

static QPalette FixedPalette(bool dark) {
    const QColor window(dark ? 0x1F2329 : 0xF3F4F6), base(dark ? 0x15181C : 0xFFFFFF), text(dark ? 0xE4E7EB : 0x1D2329),
        accent(dark ? 0x2F6FE0 : 0x2468D8);
    QPalette p;
    for (auto role : {QPalette::Window, QPalette::AlternateBase}) p.setColor(role, window);
    for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText, QPalette::BrightText})
        p.setColor(role, text);
    p.setColor(QPalette::Base, base);
    p.setColor(QPalette::Highlight, accent);
    p.setColor(QPalette::HighlightedText, Qt::white);
    p.setColor(QPalette::Link, dark ? accent.lighter(140) : accent); // thin letters need more light than a filled area
    return p;
}

// The roles that the look mixes itself; the desktop gives window, base, text and accent.
static QPalette Complete(QPalette p) {
    const QColor window = p.color(QPalette::Active, QPalette::Window), text = p.color(QPalette::Active, QPalette::WindowText);
    const bool dark = qGray(window.rgb()) < 128;
    p.setColor(QPalette::Button, dark ? Mix(window, text, 0.10) : QColor(Qt::white));
    p.setColor(QPalette::Mid, Mix(window, text, dark ? 0.26 : 0.24));
    p.setColor(QPalette::Midlight, Mix(window, text, dark ? 0.13 : 0.11));
    p.setColor(QPalette::ToolTipBase, dark ? Mix(window, text, 0.12) : QColor(Qt::white));
    for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText})
        p.setColor(QPalette::Disabled, role, Mix(text, window, 0.55));
    p.setColor(QPalette::Disabled, QPalette::Highlight, Mix(window, text, 0.24));
    p.setColor(QPalette::Disabled, QPalette::Base, Mix(p.color(QPalette::Active, QPalette::Base), window, 0.6));
    p.setColor(QPalette::PlaceholderText, Mix(text, window, 0.55));
    return p;
}

static bool s_changing = false;
static void (*s_tellWindows)() = nullptr;

static void Apply(const QPalette& palette) {
    s_changing = true;
    QApplication::setPalette(Complete(palette));
    QToolTip::setPalette(QApplication::palette());
    s_changing = false;
    if (s_tellWindows) s_tellWindows();
}

void UsePalette(bool dark) { Apply(FixedPalette(dark)); }

// GNOME and XFCE tell only their portal whether they are dark. It is asked only when it is there already: the first window waits.
static bool HasSessionBus() {
    return std::getenv("DBUS_SESSION_BUS_ADDRESS") || QFile::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + QLatin1String("/bus"));
}

static bool PortalIsDark() {
    if (!HasSessionBus()) return false;
    QDBusMessage question =
        QDBusMessage::createMethodCall(QStringLiteral("org.freedesktop.portal.Desktop"), QStringLiteral("/org/freedesktop/portal/desktop"),
                                       QStringLiteral("org.freedesktop.portal.Settings"), QStringLiteral("Read"));
    question.setAutoStartService(false);
    question << QStringLiteral("org.freedesktop.appearance") << QStringLiteral("color-scheme");
    const QDBusMessage answer = QDBusConnection::sessionBus().call(question, QDBus::Block, 200);
    QVariant value = answer.type() == QDBusMessage::ReplyMessage && !answer.arguments().isEmpty() ? answer.arguments().first() : QVariant();
    while (value.canConvert<QDBusVariant>()) value = value.value<QDBusVariant>().variant();
    return value.toUInt() == 1;
}

// One listener for both ways in which a desktop changes its mind.
class DesktopColors : public QObject {
    Q_OBJECT
public:
    DesktopColors() {
        if (HasSessionBus())
            QDBusConnection::sessionBus().connect(
                QStringLiteral("org.freedesktop.portal.Desktop"), QStringLiteral("/org/freedesktop/portal/desktop"),
                QStringLiteral("org.freedesktop.portal.Settings"), QStringLiteral("SettingChanged"), this, SLOT(Read()));
        connect(qApp, &QGuiApplication::paletteChanged, this, [this](const QPalette&) {
            if (!s_changing) Read();
        });
    }
public Q_SLOTS:
    void Read() {
        const QPalette desktop = QApplication::style()->standardPalette();
        const bool light = qGray(desktop.color(QPalette::Window).rgb()) >= 128;
        const bool own = qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(QLatin1String("KDE")); // its palette reaches the toolkit
        if (own)
            Apply(QGuiApplication::palette());
        else
            Apply(FixedPalette(!light || PortalIsDark()));
    }
};

QFont InterfaceFont(int pixels, bool bold) {
    static const QString family = [] {
        const QStringList installed = QFontDatabase().families();
        for (const char* name : {"Open Sans", "Noto Sans", "DejaVu Sans"}) // their digits are equally wide
            if (installed.contains(QLatin1String(name))) return QString(QLatin1String(name));
        return QApplication::font().family();
    }();
    QFont font(family);
    font.setPixelSize(family.startsWith(QLatin1String("DejaVu")) ? pixels - 1 : pixels);
    font.setHintingPreference(QFont::PreferFullHinting);
    font.setKerning(false); // advances are whole pixels, so that texts add up
    font.setBold(bold);
    return font;
}

void SetUpLook(void (*tellWindows)()) {
    s_tellWindows = tellWindows;
    SetUpDensity();
    QApplication::setStyle(new SuiteStyle);
    QApplication::setFont(InterfaceFont());
    QApplication::setWheelScrollLines(3);
    if (UsesFixedColors()) return UsePalette(qgetenv("RAVOLT_LOOK") == "dark");
    static DesktopColors& colors = *new DesktopColors;
    colors.Read();
}

QPixmap Recolour(const QImage& picture, bool enabled) {
    const UiColors& c = Colors();
    const QColor ink = enabled ? c.text : c.disabledText, accent = enabled ? c.accent : c.disabledText;
    QImage image = picture.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const QRgb p = row[x];
            if (qRed(p) || qGreen(p) || !qAlpha(p)) continue;
            const QColor color = Mix(ink, accent, qBlue(p) / 255.0); // edges between both keep their share
            row[x] = qRgba(color.red(), color.green(), color.blue(), qAlpha(p));
        }
    }
    return QPixmap::fromImage(image);
}

#include "Look.moc"
