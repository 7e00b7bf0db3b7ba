// The volume of the calls and the puts nearest the money. Each request first downloads the list of those options.
#include "ECommon/EPrice.h"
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
    ~OptionVolumes() override { CancelWait(); }

    // The caller is in the middle of its walk over the panes, which must not be interrupted by a dialog.
    void Request(const std::string& expression, bool tickChart) override {
        constexpr UINT kSoonMs = 20;
        if (FindTopLevelComma(expression) == std::string::npos) return;
        StudyInstance::Request(expression, true);
        CancelWait();
        m_wanted = std::make_shared<std::string>(expression);
        const bool hasOptions = !IsFormula(SymbolPart(expression).c_str()); // else the dialog would wait for half a minute
        if (!tickChart && hasOptions) m_timer = SetThreadTimer(kSoonMs, [this] { Download(); });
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
    void CancelWait() {
        if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    }

    void Download() {
        static bool s_downloading = false; // the charts of a workspace take turns
        if (std::exchange(s_downloading, true)) return;
        CancelWait();
        const std::weak_ptr<std::string> stillWanted = m_wanted;
        const std::string expression = *m_wanted;
        CDlgDownloadingOptionChain dialog(SymbolPart(expression), {.months = 6, .distances = 8});
        const bool written = dialog.DoModal() == IDOK;
        s_downloading = false;
        if (!written || stillWanted.expired()) return;
        StudyInstance::Request(expression, false);
        m_pane.RefreshAll();
    }

    std::shared_ptr<std::string> m_wanted; // ends with the next request or with the study, also while the dialog is open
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
