// A technical indicator on a pane. It asks the client library for a record set computed from its parameters and draws its fields. Owned by
// its pane; everything happens on the GUI thread.
#pragma once
#include "client/include/TRecordSet.h"
#include "ravolt/panes/CursorLabel.h"
#include "ravolt/panes/Pane.h"
#include "ravolt/panes/ScalePane.h"

#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CDataPane;
class StreamData;

// clang-format off
enum StudyType { // as layouts store them
    kMovingAverageStudy = 1, kBollingerStudy = 2, kEnvelopeStudy = 3, kDonchianStudy = 4, kOverlayExpressionStudy = 5,
    kAdaptiveAverageStudy = 6, kDataDrivenOverlayStudy = 7, kKeltnerStudy = 8, kFloatTurnoverStudy = 9, kVolumeAtPriceStudy = 10,
    kWaveStudy = 11, kOldDailyPivotStudy = 12, kWealthLabStudy = 13, kJmaStudy = 14, kWeeklyPivotStudy = 15, kDailyPivotStudy = 17,
    kParabolicSarStudy = 18,
    kFirstPaneStudy = 500, kVolumeStudy = 501, kOpenInterestStudy = 502, kStochasticStudy = 503, kMacdStudy = 504, kRsiStudy = 505,
    kMomentumStudy = 506, kRocStudy = 507, kObvStudy = 508, kAdxStudy = 509, kChoppinessStudy = 510, kMoneyFlowStudy = 511,
    kVwapStudy = 512, kWilliamsStudy = 513, kStochRsiStudy = 514, kAtrStudy = 515, kVolatilityStudy = 516, kAccumulationStudy = 517,
    kCciStudy = 518, kPpoStudy = 519, kTsvStudy = 520, kDataDrivenPaneStudy = 521, kOptionVolumeStudy = 522, kVelStudy = 524,
    kDmxStudy = 525, kCyclesStudy = 527, kMultiStochStudy = 528
};
// clang-format on

enum StudyResult { kStudyAccepted = 1, kStudyCancelled = 2, kStudyRemove = 1140 }; // of the dialogs

class CStudy {
public:
    static constexpr int kWhole = std::numeric_limits<int>::max();

    CStudy(int type, CDataPane& pane) : m_type(type), m_pane(pane) {}
    virtual ~CStudy() = default; // releases its record sets
    CStudy(const CStudy&) = delete;
    CStudy& operator=(const CStudy&) = delete;

    int GetType() const { return m_type; }
    CDataPane& GetPane() const { return m_pane; }
    bool IsPriceValued() const; // its values are prices of the symbol

    virtual std::string GetTitle() const = 0;

    // Instances: the averages, bands or channels of one study, in the order of its list
    virtual bool ToggleHidden() { return true; } // of the first one; false when there is none
    virtual bool IsFirstInstanceVisible() const { return false; }
    virtual bool IsHidden() const { return false; }                                     // all of them
    virtual bool SetInstanceHidden(int /*instance*/, bool /*hidden*/) { return false; } // did it change?
    virtual bool SetAllInstancesHidden(bool /*hidden*/) { return false; }
    virtual bool HitTest(CPoint, int& /*distance*/, int& /*instance*/) const { return false; }
    virtual int LengthInSight(int /*instance*/) const { return kWhole; } // in pixels of time; 0: it has been scrolled out
    virtual void Hover(std::optional<CPoint> /*mouse*/) {}               // marks the line under it; none: it is elsewhere
    virtual bool DeleteInstance(int /*instance*/) { return false; }      // true: it was the last one
    virtual bool AddInstanceFromText(const std::string&) { return false; }
    virtual std::string GetInstanceName(int /*instance*/) const { return ""; } // the expression that it shows, when it has its own
    virtual void ShowSelectedReport() {}
    virtual void OnInstanceCommand(int /*item*/, int /*action*/) {}

    // Drawing: before the grid, with the labels, and after the price series
    virtual void DrawBackground(CDC&) {}
    virtual void Draw(CDC& dc) = 0;
    virtual void DrawForeground(CDC&) {}
    virtual bool TakeRefitted() { return false; } // has a line that is fitted to the prices moved as a whole since the last call?

    // The dialogs. A study or pane that has ended meanwhile is answered with kStudyCancelled, so callers then touch nothing.
    StudyResult EditProperties() { return PropertiesCanBeImmediate(false); }
    virtual StudyResult PropertiesCanBeImmediate(bool immediate) = 0; // immediate: the current instance, without its list

    // The pane's scale. `max` and `min` stay as they are where the study has nothing to add.
    virtual void GetValueRange(double& max, double& min, const ScaleInfo& scale) const = 0;
    virtual int GetExtraPixMax() const { return 8; }
    virtual int GetExtraPixMin() const { return 8; }
    virtual uint8_t GetPriceType() const { return 0; }

    // Data, for the records that the time scale shows. `expr` is the chart's: symbol, comma, interval. Ticks have no indicators.
    virtual void Request(const std::string& expr, bool tickChart) = 0;
    virtual void SetNRecs(int nRecs) = 0;
    virtual void Scroll(int32_t delta) = 0;
    virtual void Slide(int32_t /*count*/) {} // new bars have come
    virtual bool IsRequestPending() const { return false; }

    // The markers on the scale; false for one without a value
    virtual int GetInstanceCount() const = 0;
    virtual bool GetLastDouble(int marker, double& value, uint8_t& priceType, LinearTransform& transform) const = 0;
    virtual bool KeepsDecimals(int /*marker*/) const { return false; } // also on a chart that shortens the prices of shares
    virtual bool GetLegendColors(int marker, COLORREF& text, COLORREF& back) const = 0;
    virtual void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const = 0;

    virtual void Save(StreamData& stream) const = 0; // the type, then a block
    virtual void Load(StreamData& stream) = 0;       // the block

    // Messages go on while a dialog is open. The answer tells afterwards whether the study and its pane are still there.
    std::function<bool()> WatchLifetime() const;

protected:
    const int m_type;
    CDataPane& m_pane;

private:
    const std::shared_ptr<bool> m_lifetime = std::make_shared<bool>();
};

// How the floor above announces a type.
class StudyMaker {
public:
    using Make = std::function<std::unique_ptr<CStudy>(CDataPane& pane)>;
    StudyMaker(int type, Make make);
};
std::unique_ptr<CStudy> CreateStudy(int type, CDataPane& pane); // null: nobody knows the type

enum PriceField { kOpenField, kHighField, kLowField, kCloseField, kAvgHLField, kAvgHLCField, kAvgOHLCField, kAvgOCField, kVolumeField };
const char* GetPriceFieldName(int index); // 0 to 8, else "Close"
bool IsPriceValuedType(int type);

constexpr uint8_t kMillionths = 44; // an indicator's notation, with more decimals for smaller values
size_t IndicatorDecimals(double value);
std::string IndicatorText(double value, size_t decimals);

int GetSelectedLineWidth(int width, bool selected);
