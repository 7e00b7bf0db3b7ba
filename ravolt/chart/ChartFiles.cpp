#include "ravolt/chart/ChartFiles.h"

#include "ECommon/StreamData.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FactoryColors.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/BarPane.h"
#include "ravolt/panes/LineGroup.h"
#include "ravolt/panes/Study.h"
#include "ravolt/panes/StudyPane.h"
#include "ravolt/studies/overlays/MovingAverage.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <utility>

constexpr LayoutKind kChartLayout{"Chart Layout", "rvl"};

// The numbers that versions of the file begin with
constexpr int16_t kVersion = 603, kVersionTimeSync = 603, kVersionPanes = 200, kVersionOldest = 100;

using S = ChartSettings;
static constexpr COLORREF S::*kColors[] = {&S::m_crUp,   &S::m_crFilteredTicks, &S::m_crCandleUp, &S::m_crCandleDown, &S::m_crText,
                                           &S::m_crBack, &S::m_crGrid,          &S::m_crCursor,   &S::m_crDown};
static constexpr auto kFirstColors = std::span(kColors).first<8>(); // that of down bars came later, and has a block of its own

using Block = StreamBlock;

ChartFiles::ChartFiles(EChartView& view) : ChartPart(view) {
    OnCommand(ID_LAYOUT_SAVE, &ChartFiles::OnLayoutSave);
    OnCommand(ID_LAYOUT_LOAD, &ChartFiles::OnLayoutLoad);
    OnCommand(ID_LAYOUT_SET_DEFAULT, &ChartFiles::OnLayoutSetDefault);
    OnCommand(ID_LAYOUT_LOAD_DEFAULT, &ChartFiles::OnLayoutLoadDefault);
}

ChartFiles::~ChartFiles() = default;

// ---- Writing

void ChartFiles::SavePanes(StreamData& stream, bool allLines) const {
    stream.PutChar(reinterpret_cast<const char*>(&m_view.m_lfChart), sizeof m_view.m_lfChart);
    stream.PutLong(m_view.m_nChartStyle);
    stream.PutLong(m_view.m_bGrid);
    stream.PutLong(m_view.m_bLogScale);
    stream.PutShort(int16_t(m_view.m_nChartStyle));
    for (const auto color : kFirstColors) stream.PutDWord(m_view.*color);
    stream.PutLong(int32_t(m_view.m_arrPanes.size()));
    for (const auto& pane : m_view.m_arrPanes) {
        if (const auto* below = dynamic_cast<const CStudyPane*>(pane.get())) {
            below->Save(stream, allLines);
        } else {
            pane->SaveContent(stream);
            pane->Lines().SaveLineGroups(stream, allLines);
        }
    }
    if (m_view.m_pHScale) m_view.m_pHScale->Save(stream);
    SaveAppearance(stream);
}

void ChartFiles::SaveAppearance(StreamData& stream) const {
    {
        const Block snapshotBar(stream);
        stream.PutLong(m_view.IsSnapshotBarShown());
        if (const ESnapshot* bar = m_view.GetSnapshotBar()) bar->SaveState(stream);
        const Block studies(stream);
        stream.PutLong(m_view.m_nOverlayScaleMethod);
        stream.PutLong(m_view.m_nDDOScaleMethod);
        stream.PutLong(m_view.m_nPairMode);
    }
    m_view.m_cursor.Save(stream);
    {
        const Block labels(stream);
        stream.PutLong(m_view.m_bShowPriceLabel);
        stream.PutLong(m_view.m_bShowStudyLabels);
        {
            const Block downBars(stream);
            stream.PutDWord(m_view.m_crDown);
            const Block scale(stream);
            stream.PutLong(m_view.m_bRememberVScale);
            const Block end(stream);
        }
        {
            const Block markers(stream);
            stream.PutLong(m_view.m_bShowCursorPriceLabel);
            stream.PutLong(m_view.m_bShowClickPriceLabel);
        }
        const Block tracking(stream);
        stream.PutLong(m_view.m_bExtCursorSend);
        stream.PutLong(m_view.m_bExtCursorReceive);
    }
    stream.PutLong(m_view.m_bLeadingZeros);
}

void ChartFiles::SaveLayout(StreamData& stream, bool withLines) const {
    const Block outer(stream), inner(stream);
    stream.PutShort(kVersion);
    SavePanes(stream, withLines);
    stream.PutLong(m_view.m_nAutoScale);
}

void ChartFiles::SaveState(StreamData& stream) const {
    {
        const Block links(stream);
        stream.PutShort(m_view.m_link.m_nSymbolLink);
        stream.PutShort(m_view.m_link.m_nIntervalLink);
    }
    const Block outer(stream);
    {
        const Block inner(stream);
        stream.PutShort(kVersion);
        std::string expression = m_view.m_expression.Kept();
        expression.resize(std::min<size_t>(expression.size(), INT16_MAX - 1));
        stream.PutShort(int16_t(expression.size()));
        if (!expression.empty()) stream.PutChar(expression.c_str(), uint32_t(expression.size() + 1));
        SavePanes(stream, true);
        stream.PutString(m_strLayoutFile);
        for (const int value :
             {m_view.m_bLeadingZeros, m_view.m_nAutoScale, m_view.m_nOverlayScaleMethod, m_view.m_nDDOScaleMethod, m_view.m_nPairMode})
            stream.PutLong(value);
        stream.PutLong(m_view.m_expression.StoredLastDay());
        SaveSetAside(stream);
        m_view.m_expression.TickFilter().Save(stream);
        for (const SetAside& old : m_setAside) stream.PutString(old.name);
    }
    const char sync = m_view.m_scroll.IsTimeSync();
    stream.PutChar(&sync);
}

// ---- Reading

void ChartFiles::LoadPanes(StreamData& stream, int version) {
    stream.GetChar(reinterpret_cast<char*>(&m_view.m_lfChart), sizeof m_view.m_lfChart);
    m_view.m_lfChart = SafeFont(m_view.m_lfChart);
    m_view.DeriveSymbolFont();
    stream.GetLong(1); // the style, which follows once more
    m_view.m_bGrid = stream.GetLong();
    m_view.m_bLogScale = stream.GetLong();
    if (version < kVersionPanes) return LoadOldPanes(stream);

    m_view.m_nChartStyle = stream.GetShort();
    for (const auto color : kFirstColors) m_view.*color = stream.GetDWord(m_view.*color);
    const int32_t count = stream.GetLong();
    for (int32_t i = 0; i < count && stream.BytesLeft(); ++i) {
        const bool barPane = stream.GetLong() != 0;
        if (i == 0 && !m_view.m_arrPanes.empty()) {
            m_view.m_arrPanes[0]->Load(stream, version);
            continue;
        }
        if (barPane)
            m_view.m_arrPanes.push_back(std::make_unique<CBarPane>(m_view));
        else
            m_view.m_arrPanes.push_back(std::make_unique<CStudyPane>(m_view, 0, 0));
        m_view.m_arrPanes.back()->Load(stream, version);
    }
    if (m_view.m_pHScale) m_view.m_pHScale->Load(stream);

    int rest = 100; // whatever the file says, the shares add up
    for (size_t i = 1; i < m_view.m_arrPanes.size(); ++i) {
        m_view.m_arrPanes[i]->SetHeightPercent(std::clamp(m_view.m_arrPanes[i]->GetHeightPercent(), 0, rest));
        rest -= m_view.m_arrPanes[i]->GetHeightPercent();
    }
    if (!m_view.m_arrPanes.empty()) m_view.m_arrPanes[0]->SetHeightPercent(rest);
}

// The oldest files hold curves: that of the prices with its moving averages, then that of the volume.
void ChartFiles::LoadOldPanes(StreamData& stream) {
    int curves = 0;
    if (const Block count(stream); count) curves = stream.GetShort();
    for (int i = 0; i < curves && stream.BytesLeft(); ++i) LoadOldCurve(stream, i == 0);
    if (curves > 1) m_view.AddPane(0, true, kVolumeStudy);
}

void ChartFiles::LoadOldCurve(StreamData& stream, bool withAverages) {
    constexpr int kLineKind = 2;
    const auto skipBlock = [&] { const Block unread(stream); };
    skipBlock();
    const Block curve(stream);
    skipBlock();
    const Block entries(stream);
    const int count = stream.GetShort();
    for (int i = 0; i < count && stream.BytesLeft(); ++i) {
        skipBlock();
        const Block outer(stream), entry(stream);
        const int kind = stream.GetShort();
        char request[256 + 1] = "", interval[32];
        stream.GetChar(request, sizeof request - 1);
        stream.GetChar(interval, sizeof interval);
        skipBlock();
        skipBlock();
        if (kind != kLineKind || i == 0 || !withAverages || !m_view.GetPricePane()) continue; // the first entry is the prices
        const Block pen(stream);
        stream.GetLong();
        const int width = stream.GetLong();
        AddMovingAverageFromText(*m_view.GetPricePane(), request, width, stream.GetDWord());
    }
}

void ChartFiles::LoadAppearance(StreamData& stream, bool layout) {
    {
        const Block snapshotBar(stream);
        // A hidden bar has a record too, unless the chart never had one. Only its size tells it from the block that follows.
        constexpr uint32_t kMostBytesWithoutBar = 64;
        const bool shown = stream.GetLong() != 0;
        if (shown || stream.BytesLeft() > kMostBytesWithoutBar) {
            if (ESnapshot* bar = m_view.GetSnapshotBar())
                bar->LoadState(stream);
            else
                const Block skipped(stream);
        }
        m_view.ShowSnapshotBar(shown);
        if (const Block studies(stream); studies) {
            m_view.m_nOverlayScaleMethod = stream.GetLong(m_view.m_nOverlayScaleMethod);
            m_view.m_nDDOScaleMethod = stream.GetLong(m_view.m_nDDOScaleMethod);
            m_view.m_nPairMode = stream.GetLong(m_view.m_nPairMode);
        }
    }
    m_view.m_cursor.Load(stream, layout);
    m_view.ForgetOtherPlaces(); // the file has one for the small chart and the maximized one
    {
        const Block labels(stream);
        m_view.m_bShowPriceLabel = stream.GetLong(1);
        m_view.m_bShowStudyLabels = stream.GetLong(1);
        {
            const Block downBars(stream);
            m_view.m_crDown = stream.GetDWord(m_view.m_crUp);
            const Block scale(stream);
            m_view.m_bRememberVScale = stream.GetLong();
        }
        {
            const Block markers(stream);
            m_view.m_bShowCursorPriceLabel = stream.GetLong();
            m_view.m_bShowClickPriceLabel = stream.GetLong();
        }
        const Block tracking(stream);
        m_view.m_bExtCursorSend = stream.GetLong(m_view.m_bExtCursorSend);
        m_view.m_bExtCursorReceive = stream.GetLong(m_view.m_bExtCursorReceive);
    }
    m_view.m_bLeadingZeros = stream.GetLong(m_view.m_bLeadingZeros);
}

static void FollowDesktop(ChartSettings& read) {
    S light, dark, desktop;
    light.UseFactoryColors(kLightGround, kLightGroundText);
    dark.UseFactoryColors(kDarkGround, kDarkGroundText);
    desktop.UseFactoryColors();
    FollowDesktop(read, kColors, {light, dark}, desktop);
}

// Those that nobody chose; on a ground of the user's own a light grid would outshine the bars, or they would fade.
void ChartFiles::FitColorsToGround() {
    S light, dark, fitting;
    light.UseFactoryColors(kLightGround, kLightGroundText);
    dark.UseFactoryColors(kDarkGround, kDarkGroundText);
    fitting.UseFactoryColors(m_view.m_crBack, m_view.m_crText);
    for (const auto color : kColors)
        if (m_view.*color == light.*color || m_view.*color == dark.*color) m_view.*color = fitting.*color;
}

void ChartFiles::ApplyLoaded() {
    FollowDesktop(m_view);
    FitColorsToGround();
    m_view.MeasureLabels();
    m_view.LayoutPanes();
    m_view.OnSpacingChanged(); // it may be another one
    m_view.ApplyScaleModes(true, true);
    m_view.RefreshCursorWindow();
    if (ESnapshot* bar = m_view.GetSnapshotBar()) bar->SetLeadingZeros(m_view.m_bLeadingZeros == 1);
    if (m_view.m_hWnd) m_view.SafeInvalidate();
}

static const CStudy* StudyBelow(const CDataPane& pane) {
    const auto* below = dynamic_cast<const CStudyPane*>(&pane);
    return below ? below->GetDisplayedStudy() : nullptr;
}

static LineGroups CopyOf(const LineGroups& groups) {
    LineGroups copies;
    for (const auto& group : groups)
        if (!group->m_Lines.empty()) copies.push_back(group->Clone());
    return copies;
}

static void AddMissingLines(PaneLines& lines, const LineGroups& added) {
    LineGroups groups = CopyOf(lines.GetLineGroups());
    for (auto& group : CopyOf(added)) {
        const auto held =
            std::ranges::find_if(groups, [&](const auto& g) { return CompareNoCase(g->m_strSymbol, group->m_strSymbol) == 0; });
        if (held == groups.end()) {
            groups.push_back(std::move(group));
            continue;
        }
        (*held)->AddMissingLinesOf(*group);
        (*held)->m_isUnseen &= group->m_isUnseen;
    }
    lines.ReplaceLineGroups(std::move(groups));
}

void ChartFiles::SaveSetAside(StreamData& stream) const {
    stream.PutLong(int32_t(m_setAside.size()));
    for (const SetAside& old : m_setAside) {
        stream.PutLong(old.study);
        stream.PutLong(int32_t(old.groups.size()));
        for (const auto& group : old.groups) group->Save(stream);
    }
}

void ChartFiles::LoadSetAside(StreamData& stream) {
    for (int count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) {
        SetAside& old = m_setAside.emplace_back();
        old.study = stream.GetLong();
        for (int left = stream.GetLong(); left > 0 && stream.BytesLeft(); --left)
            if (auto group = std::make_unique<CLineGroup>(); group->Load(stream)) old.groups.push_back(std::move(group));
    }
}

static std::string NameOf(const CStudy& study) { return study.GetTitle() + study.GetInstanceName(0); }

void ChartFiles::ReturnDrawings(std::vector<CDataPane*> panes) {
    for (const bool sameName : {true, false}) // RSI(5) comes before RSI(14), which may only have got another length
        std::erase_if(panes, [&](CDataPane* pane) {
            const CStudy* study = StudyBelow(*pane);
            const auto fits = [&](const SetAside& each) { // one with its own expression has other values than the next of its kind
                return sameName ? each.name == NameOf(*study) : each.name.empty() || study->GetInstanceName(0).empty();
            };
            const auto old = std::ranges::find_if(
                m_setAside, [&](const SetAside& each) { return study && each.study == study->GetType() && fits(each); });
            if (old == m_setAside.end()) return false;
            AddMissingLines(pane->Lines(), old->groups);
            m_setAside.erase(old);
            return true;
        });
}

void ChartFiles::ForgetDrawings() { m_setAside.clear(); }

void ChartFiles::ForgetDrawings(const std::string& symbol) {
    for (SetAside& old : m_setAside)
        std::erase_if(old.groups, [&](const auto& group) { return CompareNoCase(group->m_strSymbol, symbol) == 0; });
}

// The user's drawings outlast it: those on a study's pane go on to that study's next one.
bool ChartFiles::LoadLayout(StreamData& stream) {
    const Block outer(stream), inner(stream);
    const int16_t version = stream.GetShort();
    if (version < kVersionPanes || stream.IsCut()) return false;
    for (const auto& pane : m_view.m_arrPanes)
        if (const CStudy* study = StudyBelow(*pane))
            m_setAside.push_back({study->GetType(), NameOf(*study), CopyOf(pane->Lines().GetLineGroups())});
    m_view.RemoveStudyPanes(false);
    size_t held = m_view.m_arrPanes.empty() ? 0 : m_view.m_arrPanes[0]->Lines().GetLineGroups().size();
    LoadPanes(stream, version);
    for (const auto& pane : m_view.m_arrPanes) // those that were there come first, in the price pane
        for (const auto& group : pane->Lines().GetLineGroups() | std::views::drop(std::exchange(held, 0))) group->m_isUnseen = true;
    std::vector<CDataPane*> panes;
    for (auto& pane : m_view.m_arrPanes) panes.push_back(pane.get());
    ReturnDrawings(std::move(panes));
    std::erase_if(m_setAside, [](const SetAside& old) { return old.groups.empty(); });
    LoadAppearance(stream, true);
    m_view.m_nAutoScale = stream.GetLong(1);
    ApplyLoaded();
    if (m_view.GetMainRecordSet()) // also while the chart waits for another symbol, which may turn out to be unknown
        for (auto& pane : m_view.m_arrPanes) pane->ChangeExpr(m_view.m_expression.Applied(), 0, m_view.m_bTickChart);
    return true;
}

bool ChartFiles::LoadState(StreamData& stream) {
    {
        const Block links(stream);
        m_view.m_link.m_nSymbolLink = stream.GetShort();
        m_view.m_link.m_nIntervalLink = stream.GetShort();
    }
    m_view.ShowLinkModes();
    const Block outer(stream);
    std::string expression;
    int16_t version = 0;
    int32_t lastDay = 0;
    {
        const Block inner(stream);
        version = stream.GetShort();
        if (version < kVersionOldest) return true;
        if (const int length = stream.GetShort(); length > 0) {
            expression.resize(size_t(length) + 1);
            stream.GetChar(expression.data(), uint32_t(expression.size()));
            expression.resize(expression.find('\0') == std::string::npos ? size_t(length) : expression.find('\0'));
        }
        LoadPanes(stream, version);
        LoadAppearance(stream, false);
        m_strLayoutFile = stream.GetString();
        m_view.m_bLeadingZeros = stream.GetLong(m_view.m_bLeadingZeros);
        m_view.m_nAutoScale = stream.GetLong(1);
        const bool keepsRange = m_view.m_bRememberVScale && Prefs().m_bRememberVerticalScaling;
        if (!m_view.m_nAutoScale && !keepsRange) m_view.m_nAutoScale = Prefs().m_nAutoScaleDefaultAction; // nobody chose the new range
        for (int* value : {&m_view.m_nOverlayScaleMethod, &m_view.m_nDDOScaleMethod, &m_view.m_nPairMode}) *value = stream.GetLong(*value);
        lastDay = stream.GetLong();
        LoadSetAside(stream);
        if (stream.BytesLeft()) m_view.m_expression.TickFilter().Load(stream);
        for (SetAside& old : m_setAside)
            if (stream.BytesLeft()) old.name = stream.GetString();
    }
    if (version >= kVersionTimeSync) {
        char sync = 0;
        stream.GetChar(&sync);
        m_view.m_scroll.SetTimeSync(sync != 0);
    }
    ApplyLoaded();
    if (expression.empty()) return true;
    m_view.m_expression.Restore(expression, lastDay);
    if (m_view.m_link.FollowsAny()) Frame().ShowExpressionInToolbar(expression);
    return true;
}

// ---- Layout files

bool ChartFiles::LoadDefaultLayout() {
    StreamData stream;
    return stream.Open(DefaultLayoutPath(kChartLayout), false) && LoadLayout(stream);
}

void ChartFiles::OnLayoutSave() {
    if (!AskLayoutFile(&m_view, kChartLayout, true, m_strLayoutFile)) return;
    WriteLayoutFile(m_strLayoutFile, [this](StreamData& stream) { SaveLayout(stream, Prefs().m_bWritePerSymbolLines != 0); });
}

void ChartFiles::OnLayoutSetDefault() {
    if (!MayReplaceDefaultLayout(kChartLayout)) return;
    WriteLayoutFile(DefaultLayoutPath(kChartLayout),
                    [this](StreamData& stream) { SaveLayout(stream, false); }); // new charts have no drawings
}

void ChartFiles::OnLayoutLoad() {
    StreamData stream;
    std::string path = m_strLayoutFile;
    Frame().ForgetWorkspaceContentProblems();
    if (!AskLayoutFile(&m_view, kChartLayout, false, path)) return;
    if (!stream.Open(path, false) || !LoadLayout(stream)) return TellUnreadableLayout(path);
    m_strLayoutFile = path;
    Frame().ReportWorkspaceContentProblems(path);
}

bool ChartFiles::AgreesToReplaceStudies() const {
    const HWND self = m_view.m_hWnd;
    if (!m_view.m_studies.HasStudies() || !FileExists(DefaultLayoutPath(kChartLayout))) return true;
    constexpr char kQuestion[] = "Replace the look and the studies of this chart with those of the default layout?";
    return AfxMessageBox(kQuestion, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES && CWnd::FromWindowHandle(self);
}

void ChartFiles::OnLayoutLoadDefault() {
    const bool forAllCharts = IsKeyPressed(VK_SHIFT);
    if (!forAllCharts && !AgreesToReplaceStudies()) return;
    Frame().ForgetWorkspaceContentProblems();
    if (forAllCharts)
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kLoadDefaultLayout);
    else if (!LoadDefaultLayout())
        return TellNoDefaultLayout(kChartLayout);
    Frame().ReportWorkspaceContentProblems(DefaultLayoutPath(kChartLayout));
}
