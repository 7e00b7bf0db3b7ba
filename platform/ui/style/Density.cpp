// Programs compute and store in units of 1/96 inch; on a denser screen the toolkit multiplies them.
#include "platform/ui/style/Style.h"
#include "platform/ui/toolkit/PrivateCalls.h"

#include <QGuiApplication>
#include <QScreen>

#include <cmath>

// The toolkit's own automatic scaling would make 1.04 of 100 dpi and blur everything, so the factor is rounded to quarters here.
void SetUpDensity() {
    constexpr double kUnitsPerInch = 96, kStep = 0.25, kLargestFactor = 4;
    const QScreen* screen = QGuiApplication::primaryScreen();
    if (!screen) return;
    const bool chosen = qEnvironmentVariableIsSet("QT_SCALE_FACTOR") || screen->devicePixelRatio() != 1;
    const double factor = std::min(std::round(screen->logicalDotsPerInch() / kUnitsPerInch / kStep) * kStep, kLargestFactor);
    if (!chosen && factor > 1) toolkit::ScaleWindows(factor);
    QCoreApplication::setAttribute(Qt::AA_Use96Dpi); // else the style would enlarge its measures a second time
}
