// One set of settings with its data: an average among several, or the whole of a pane study. Owned by its study. All that it shows follows
// from its plan; the few studies that draw more derive from it.
#pragma once
#include "ravolt/studies/StudyFeed.h"
#include "ravolt/studies/StudyKind.h"

#include <array>

class StudyInstance {
public:
    struct Source { // where a curve's values lie; the field is -1 when there are none
        TRecordSet* set = nullptr;
        int16_t field = -1;
        std::optional<double> At(int32_t record) const;
    };

    StudyInstance(const StudyKind& kind, CDataPane& pane, StudySettings settings);
    virtual ~StudyInstance() = default;
    StudyInstance(const StudyInstance&) = delete;
    StudyInstance& operator=(const StudyInstance&) = delete;

    const StudySettings& Settings() const { return m_settings; }
    const StudyPlan& Plan() const;
    virtual std::string Title() const { return Plan().title; }
    bool IsHidden() const;
    bool SetHidden(bool hidden); // did it change? Then it wants a new request.

    virtual void Request(const std::string& expression, bool tickChart); // the chart's
    void TellRefusal() { m_tellsRefusal = true; }                        // the next request is one that the user has just typed
    const std::vector<std::unique_ptr<StudyFeed>>& Feeds() const { return m_feeds; }
    TRecordSet* Set(size_t request = 0) const; // null while there is none
    virtual Source SourceOf(const StudyCurve& curve) const;
    virtual LinearTransform MapOf(const StudyCurve&) const { return {}; } // from its values to those of the pane's scale
    virtual bool TakeRefitted() { return false; }                         // has a map changed since the last call?

    virtual void DrawBackground(CDC&) {}
    virtual void Draw(CDC& dc, bool selected);
    virtual void DrawForeground(CDC&) {}
    virtual std::optional<int> DistanceTo(CPoint point) const;            // in pixels
    int LengthInSight() const;                                            // of its longest line
    virtual bool Hover(std::optional<CPoint> /*mouse*/) { return false; } // marks its line there; is there one?
    virtual std::optional<ValueRange> Range(const ScaleInfo& scale) const;
    std::optional<double> LastValue(const StudyCurve& curve) const;
    virtual void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const;

    virtual bool KeepsDecimals() const { return false; } // its prices are not those of a share
    virtual void ShowReport() const {}

    static int ValidPenStyle(int stored) { return stored >= PS_SOLID && stored <= PS_DASHDOTDOT ? stored : int(PS_SOLID); }
    static int PenWidth(int stored, bool selected = false); // what a file says is held to the limits of the dialogs

protected:
    template <class Values> Values& Kept() { return m_settings.As<Values>(); } // the settings, for what no plan is made of
    template <class Values> const Values& Shown() const {                      // the settings, with the colours for the chart's ground
        Plan();
        return m_shown.As<Values>();
    }
    std::optional<ValueRange> RangeOf(const StudyCurve& curve) const;                                     // of its visible values, unmapped
    void AddCursorLabel(const StudyCurve& curve, int32_t record, std::vector<CursorLabel>& labels) const; // when it is reported
    virtual void OnRecSetChange(int32_t first, int32_t last);

    const StudyKind& m_kind;
    CDataPane& m_pane;

private:
    void DrawCurve(CDC& dc, const StudyCurve& curve, bool selected);
    std::function<std::optional<CPoint>(int32_t record)> PlacesOf(const StudyCurve& curve) const; // in the pane

    StudySettings m_settings;
    std::string m_symbol;
    bool m_tellsRefusal = false;
    std::vector<std::unique_ptr<StudyFeed>> m_feeds; // one for each request of the plan
    mutable StudySettings m_shown;
    mutable StudyPlan m_plan;
    mutable std::optional<std::array<COLORREF, 4>> m_plannedColors; // the chart's; none: the two before it are out of date
};

std::unique_ptr<StudyInstance> MakeStudyInstance(const StudyKind& kind, CDataPane& pane, StudySettings settings);
