// The volume of the calls and the puts nearest the money. Each request first downloads the list of those options.
#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyInstance.h"
#include "ravolt/studies/panes/DlgDownloadingOptionChain.h"

#include <utility>

namespace {
using namespace study;

struct OptionVolume {
    COLORREF color = kBlue; // of the cursor lines
    int width = 1;
    bool report = false;
};

constexpr char kCalls[] = "VolDailyCalls", kPuts[] = "VolDailyPuts";

StudyPlan PlanVolumes(const OptionVolume& s, const std::string& symbol) {
    constexpr unsigned kUses = StudyCurve::kDrawn | StudyCurve::kScaled;
    const int width = StudyInstance::PenWidth(s.width) + 1;
    return {.title = "Very Recent Option Volume",
            .requests = {Format("OptVol(%s,%s)", symbol, OptionListPath(symbol))},
            .curves = {StudyCurve(kCalls, kGreen, width).Only(kUses), StudyCurve(kPuts, RGB(192, 0, 0), width).Only(kUses)},
            .range = {{1, 1}},
            .fitRange = [](ValueRange values) {
                return values.With({1, 1});
            }};
}

class OptionVolumes : public StudyInstance {
public:
    using StudyInstance::StudyInstance;
    ~OptionVolumes() override { StopFollowing(); }

    void Request(const std::string& expression, bool tickChart) override {
        constexpr UINT kPeriodMs = 5000;
        if (FindTopLevelComma(expression) == std::string::npos) return;
        StudyInstance::Request(expression, true);
        StopFollowing();
        if (tickChart || IsFormula(SymbolPart(expression).c_str())) return;
        m_expression = expression;
        Download();
        m_timer = SetThreadTimer(kPeriodMs, [this] {
            if (m_day != DayOfLists()) Download();
        });
    }

    void Draw(CDC& dc, bool) override {
        for (const StudyCurve& curve : Plan().curves)
            if (const auto [set, field] = SourceOf(curve); field >= 0)
                m_pane.DrawCurve(dc, set, field, ScreenShade(curve.color, m_pane.GetChartBackColor()), curve.width);
    }

    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const override {
        const OptionVolume& s = Shown<OptionVolume>();
        if (!s.report || !Set()) return;
        AddCursorLabel(StudyCurve(kPuts, s.color).Reported(true, "VolPuts"), record, labels);
        AddCursorLabel(StudyCurve(kCalls, s.color).Reported(true, "VolCalls"), record, labels);
        uint32_t time = 0;
        Set()->GetETime(record, TRecordSet::OpenTime, &time);
        labels.emplace_back()
            .SetTitle("Time")
            .SetPriceType(kPriceTime)
            .SetDWordValue(time)
            .SetBackColor(m_pane.GetChartBackColor())
            .SetTextColor(s.color);
    }

private:
    void StopFollowing() {
        if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
        m_download.reset();
    }

    // Other options are nearest after an expiration. The service goes on listing those that are over for some hours of the night.
    static ETime DayOfLists() { return ETime(pArkwellClient->GetServerETime() - 4 * ETime::kHour).GetDate(); }

    void Download() {
        constexpr OptionListLimits kLimits{.months = 6, .distances = 8};
        m_day = DayOfLists();
        m_download = std::make_unique<CDlgDownloadingOptionChain>(SymbolPart(m_expression), kLimits, [this] {
            StudyInstance::Request(m_expression, false);
            m_pane.RefreshAll();
        });
        m_download->Start();
    }

    std::string m_expression;
    ETime m_day; // of the list
    std::unique_ptr<CDlgDownloadingOptionChain> m_download;
    UINT m_timer = 0;
};

StudyKind Kind() {
    using S = OptionVolume;
    const Settings rows = {
        Group(""), {1, Color(1101, &S::color)}, {2, Thickness(1036, 1041, &S::width)}, {3, Report(2043, "", &S::report), 0}};
    return {.settings = {S(), kKeptWhenMissing, rows},
            .plan = PlanVolumes,
            .dialog = {1712, "Option Volume (OV)"},
            .instance = InstanceOf<OptionVolumes>};
}
const StudyKindMaker s_optionVolume(kOptionVolumeStudy, Kind);

} // namespace
