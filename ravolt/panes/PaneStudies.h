// The studies of a data pane, in the order in which they were added, and the instance that the user has selected.
#pragma once
#include "platform/core/include/Geometry.h"
#include "ravolt/panes/CursorLabel.h"
#include "ravolt/panes/ScalePane.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class CDataPane;
class CStudy;
class StreamData;

class PaneStudies {
public:
    explicit PaneStudies(CDataPane& pane);
    ~PaneStudies();
    PaneStudies(const PaneStudies&) = delete;
    PaneStudies& operator=(const PaneStudies&) = delete;

    const std::vector<std::unique_ptr<CStudy>>& List() const { return m_studies; }
    bool IsEmpty() const { return m_studies.empty(); }
    CStudy* FindStudy(int type) const;         // null: none of that type
    CStudy* FindInstance(int& instance) const; // whose markers are counted through all studies; then the number within it
    int GetInstanceCount() const;

    int AddStudyOfType(int type); // without a dialog; -1: no maker knows it
    void RemoveStudy(CStudy& study);
    void DeleteAllStudies();

    // What the user does; true when something has changed. After false from a dialog the pane may have ended.
    bool AddStudy(int type, bool immediate = false); // by its dialog; one that the pane holds already is edited
    bool AddStudyFromText(int type, const std::string& text);
    bool EditStudy(CStudy& study, bool immediate = false);
    bool ToggleStudy(int type); // hides or shows it, or adds it without a dialog
    bool SetAllInstancesHidden(bool hidden);
    bool HideSelectedInstance();
    bool DeleteSelectedInstance();

    // The selection
    CStudy* SelectedStudy() const { return m_selectedStudy; } // null: none
    int SelectedInstance(const CStudy& study) const { return &study == m_selectedStudy ? m_selectedInstance : -1; }
    void Select(CStudy& study, int instance);
    void ClearSelection();
    bool SelectStudyAt(CPoint point);              // keeps a selection that there is; true when there is one now
    bool HitTest(CPoint point);                    // selects the line that is near, else nothing
    void Hover(std::optional<CPoint> mouse) const; // marks what lies under it, as far as studies do; none: it has left the chart

    void RequestStudyData(CStudy& study);
    void RequestAllStudies(const std::string& expr, bool ticks);
    void ScrollStudies(int32_t records);
    void SlideStudies(int32_t records);
    void SetNRecsStudies(int32_t records);
    bool IsRequestPending() const;
    void MergeStudyRanges(ScaleInfo& info, int mode) const; // widens the range of the price
    bool TakeRefitted();
    void AddStudiesCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const;

    void Save(StreamData& stream, bool volumePane) const;
    void Load(StreamData& stream);

    std::weak_ptr<bool> Lifetime() const { return m_lifetime; }

private:
    bool MayRemoveLast(); // a study's pane goes with it, and asks about its lines
    void LoadStudy(StreamData& stream);
    CDataPane& m_pane;
    std::vector<std::unique_ptr<CStudy>> m_studies;
    CStudy* m_selectedStudy = nullptr;
    int m_selectedInstance = -1;
    const std::shared_ptr<bool> m_lifetime = std::make_shared<bool>();
};
