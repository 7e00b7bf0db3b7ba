// What is kept of a chart: its look in layout files, and all of it in workspaces. Owned by the chart's window.
#pragma once
#include "ravolt/chart/ChartPart.h"
#include "ravolt/panes/PaneLines.h"

#include <string>
#include <utility>
#include <vector>

class StreamData;

class ChartFiles : public ChartPart {
public:
    explicit ChartFiles(EChartView& view);
    ~ChartFiles();

    void SaveLayout(StreamData& stream, bool withLines) const;
    bool LoadLayout(StreamData& stream);                // false: it is none, and nothing has changed
    void ReturnDrawings(std::vector<CDataPane*> panes); // to those whose studies an earlier layout lacked
    void ForgetDrawings();                              // that wait for their study
    void ForgetDrawings(const std::string& symbol);
    bool LoadDefaultLayout();
    void SaveState(StreamData& stream) const;
    bool LoadState(StreamData& stream); // true: what it lacks is as it was
    void FitColorsToGround();           // those that nobody chose

private:
    struct SetAside { // drawings whose study the layout lacks
        int study = 0;
        std::string name; // empty in files of earlier versions
        LineGroups groups;
    };
    void SavePanes(StreamData& stream, bool allLines) const;
    void SaveAppearance(StreamData& stream) const;
    void LoadPanes(StreamData& stream, int version);
    void LoadOldPanes(StreamData& stream);
    void LoadOldCurve(StreamData& stream, bool withAverages);
    void LoadAppearance(StreamData& stream, bool layout);
    void SaveSetAside(StreamData& stream) const;
    void LoadSetAside(StreamData& stream);
    void ApplyLoaded();
    void OnLayoutSave();
    void OnLayoutLoad();
    void OnLayoutSetDefault();
    bool AgreesToReplaceStudies() const; // false also when the chart has gone meanwhile
    void OnLayoutLoadDefault();

    std::string m_strLayoutFile; // saved or loaded last
    std::vector<SetAside> m_setAside;
};
