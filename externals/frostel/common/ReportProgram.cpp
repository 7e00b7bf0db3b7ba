#include "externals/frostel/common/ReportProgram.h"

#include "platform/core/include/SuiteFolder.h"

namespace frostel {

bool HasDisplay() {
    const bool named = !Environment("DISPLAY").empty() || !Environment("WAYLAND_DISPLAY").empty();
    const bool unseen = Environment("QT_QPA_PLATFORM") == "offscreen" && Environment("RAVOLT_DRIVE").empty();
    return named && !unseen;
}

} // namespace frostel
