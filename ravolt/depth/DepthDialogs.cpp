#include "ravolt/depth/DepthDialogs.h"

#include "ravolt/grid/ColorRows.h"

using namespace dlg;

static const DlgRows& ColorRows() {
    using C = DepthColors;
    static const DlgRows rows = DlgRows{Group("Rows"),
                                        Colour(1107, "Text:", &C::text),
                                        Colour(1135, "Back:", &C::back),
                                        Colour(1099, "Empty:", &C::empty),
                                        Colour(1109, "Grid:", &C::grid),
                                        Colour(1111, "Change:", &C::change),
                                        Group("Price Levels"),
                                        Colour(1136, "Best:", &C::best),
                                        Colour(1137, "Second:", &C::second),
                                        Colour(1138, "Third:", &C::third),
                                        Colour(1139, "Fourth:", &C::fourth)}
                                + OkCancelRows();
    return rows;
}

CDlgLevelIIColor::CDlgLevelIIColor(const DepthColors& colors, CWnd* parent)
    : CDialog(kNumber, "Colors", ColorRows(), &m_colors, parent), m_colors(colors) {}

CDlgMMIDTracker::CDlgMMIDTracker(const CMMTracker& tracker, bool exists, CWnd* parent)
    : CDialog(kNumber, "Tracker", {}, nullptr, parent), m_tracker(tracker) {
    m_rows = DlgRows{Text(1000, "MMID:", &CMMTracker::maker).ReadOnly(), Colour(1033, "Color:", &CMMTracker::back).Focus(),
                     Colour(1107, "Text:", &CMMTracker::text)}
             + OkCancelRows();
    if (exists) m_rows.push_back(Push(kRemove, "Remove"));
    SetRows(m_rows, &m_tracker);
    BindCommand(kRemove, kRemove, CN_COMMAND, [this](UINT) {
        EndDialog(kRemove);
        return TRUE;
    });
}
