// Where the bars of a frame are: in rows along its four sides, or floating beside it. Bars that can't be docked keep the edge of their
// style and lie outside of all others.
#pragma once
#include "platform/ui/include/ControlBar.h"

#include <map>

class FloatingBar;

class DockLayout {
public:
    explicit DockLayout(CFrameWnd& frame);
    ~DockLayout();

    void Enable(DWORD sides) { m_sides = sides & CBRS_ALIGN_ANY; }
    void Dock(CControlBar& bar, DWORD side, const CRect* screen); // `screen`: over the row and behind the bar where it shall go
    void Float(CControlBar& bar, CPoint screen, DWORD style);
    void Show(CControlBar& bar, BOOL show);
    void FollowFrame(); // floating bars show only beside a visible frame
    void Remove(CControlBar& bar);
    void Close();              // takes the floating ones back, before the frame goes
    CRect Arrange(CRect area); // puts the docked bars there; answers what is left

    void Save(const std::string& profileName) const;
    void Load(const std::string& profileName);

    static void Drag(CControlBar& bar, CPoint from); // follows the mouse until its button goes up
    static void Toggle(CControlBar& bar);            // between docked and floating

private:
    enum Side { Top, Bottom, Left, Right, kSides };
    static constexpr DWORD kBits[kSides] = {CBRS_ALIGN_TOP, CBRS_ALIGN_BOTTOM, CBRS_ALIGN_LEFT, CBRS_ALIGN_RIGHT};
    static bool IsFlat(int side) { return side == Top || side == Bottom; }
    struct Place {
        CControlBar* bar;
        int start; // wished distance from the row's beginning
    };
    using Row = std::vector<Place>;
    struct Spot {
        int side = -1; // floating
        size_t row = 0;
        int start = 0;
        bool newRow = false;
    };

    void Take(CControlBar& bar); // out of its row
    void Put(CControlBar& bar, const Spot& spot);
    void Land(CControlBar& bar, int side); // out of its floating window, and its style follows
    int SideOf(const CControlBar& bar, DWORD wanted) const;
    Spot SpotAt(const CControlBar& bar, CPoint screen, CPoint grip) const;
    void ArrangeSide(int side, CRect& area);
    static CSize Measure(CControlBar& bar, int side);
    static bool IsShown(const CControlBar& bar) { return bar.GetStyle() & WS_VISIBLE; }

    CFrameWnd& m_frame;
    DWORD m_sides = 0;
    std::vector<Row> m_rows[kSides];
    struct Strip {
        CRect rect; // of a row, in the frame's client area, as last arranged
        size_t row;
    };
    std::vector<Strip> m_strips[kSides];
    CRect m_before[kSides], m_after[kSides]; // what was free when the side was arranged, and what it left
    std::map<CControlBar*, std::unique_ptr<FloatingBar>> m_floating;
    std::map<CControlBar*, Spot> m_lastDocked;
};
