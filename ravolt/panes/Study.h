// A technical indicator on a pane. It asks the client library for a record set computed from its parameters and draws its fields. Owned by
// its pane; everything happens on the GUI thread.
#pragma once
#include "client/include/TRecordSet.h"
#include "ravolt/panes/CursorLabel.h"
#include "ravolt/panes/Pane.h"
#include "ravolt/panes/ScalePane.h"

#include <memory>
#include <string>
#include <vector>

class CDataPane;
class StreamData;

enum StudyResult { kStudyAccepted = 1, kStudyCancelled = 2, kStudyRemove = 1140 }; // of the dialogs

class CStudy {
public:
    explicit CStudy(CDataPane& pane) : m_pane(pane) {}
    virtual ~CStudy() = default; // releases its record sets
    CStudy(const CStudy&) = delete;
    CStudy& operator=(const CStudy&) = delete;

    int GetType() const { return m_type; }
    CDataPane& GetPane() const { return m_pane; }
    bool IsPriceValued() const; // its values are prices of the symbol

    // Instances: the lines of one study, numbered in the order of the legend
    virtual bool ToggleHidden() { return true; } // of the first one; false when there is none
    virtual void ShowSelectedReport() {}
    virtual int DeleteSelectedInstance(bool* /*nowEmpty*/) { return 0; }
    virtual bool HasVisibleInstance() const { return false; }
    virtual bool IsFirstInstanceVisible() const { return false; }
    virtual bool HitTest(CPoint, int& /*distance*/, int& /*instance*/) const { return false; }
    virtual bool GetInstanceName(std::string&, int /*instance*/) const { return false; }
    virtual int GetInstanceCount() const = 0;
    virtual bool SetInstanceHidden(int /*instance*/, bool /*hidden*/) { return false; } // did it change?
    virtual bool SetAllInstancesHidden(bool /*hidden*/) { return false; }
    virtual void OnInstanceCommand(int /*item*/, int /*action*/) {}

    virtual bool IsPaneStudy() const { return false; }
    virtual void GetTitle(std::string& title) const = 0;

    // Drawing: before the grid, with the labels, and after the price series
    virtual void DrawBackground(CDC&) {}
    virtual void Draw(CDC& dc) = 0;
    virtual void DrawForeground(CDC&) {}

    // Parameters; answers of StudyResult
    virtual int EditProperties() = 0;
    virtual int PropertiesCanBeImmediate(bool immediate) { return immediate ? AddInstance() : EditProperties(); }
    virtual int AddInstance() { return EditProperties(); }
    virtual bool AddInstanceFromText(const std::string&) { return false; }

    // The pane's scale
    virtual double GetMaxValue() const = 0;
    virtual double GetMinValue() const = 0;
    virtual void GetValueRange(double& max, double& min, const ScaleInfo& scale) const = 0;
    virtual int GetExtraPixMax() const { return 8; }
    virtual int GetExtraPixMin() const { return 8; }
    virtual uint8_t GetPriceType() const { return 0; }

    // Data. `expr` is the chart's: symbol, comma, interval. Tick charts have no studies.
    virtual void Request(const std::string& expr, bool tickChart, int nRecs, uint32_t anchor, int32_t scroll) = 0;
    virtual void SetNRecs(int nRecs) = 0;
    virtual void Scroll(int32_t delta) = 0;

    // False for an instance without a value
    virtual bool GetLastDWord(int instance, uint32_t& value, uint8_t& priceType, LinearTransform& transform) const = 0;
    virtual bool GetLastDouble(int instance, double& value, uint8_t& priceType, LinearTransform& transform) const = 0;
    virtual bool GetLegendColors(int instance, COLORREF& text, COLORREF& back) const = 0;
    virtual void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const = 0;

    virtual void Save(StreamData& stream) const = 0; // the type, then a block
    virtual void Load(StreamData& stream) = 0;       // the block

protected:
    void OnRecSetChange(int code, int32_t first, int32_t last); // for the study's sink
    int m_type = 0;
    CDataPane& m_pane;
};

// A study with a pane of its own.
class CPaneStudy : public CStudy {
public:
    using CStudy::CStudy;
    bool IsPaneStudy() const override { return true; }
};

// Study classes announce themselves: static StudyMaker maker(5, [](CDataPane& pane) { return std::make_unique<COverlayStudy>(pane); });
class StudyMaker {
public:
    using Make = std::unique_ptr<CStudy> (*)(CDataPane& pane);
    StudyMaker(int type, Make make);
};
std::unique_ptr<CStudy> CreateStudy(int type, CDataPane& pane); // null: nobody knows the type

const char* GetPriceFieldName(int index); // 0 to 8, else "Close"
bool IsPriceValuedType(int type);
