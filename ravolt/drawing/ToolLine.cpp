#include "ravolt/drawing/ToolLine.h"

#include "ECommon/StreamData.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/drawing/ToolDialogs.h"
#include "ravolt/drawing/Tools.h"

#include <algorithm>
#include <cmath>

static UINT StoredType(const ToolRow& row) { return row.id == ID_TOOL_RAY || row.id == ID_TOOL_EXTENDED ? ID_TOOL_LINE : row.id; }

static LineTraits TraitsOf(const ToolRow& row) {
    LineTraits traits = row.tool().Describe().traits;
    traits.points = row.points;
    return traits;
}

ToolLine::ToolLine(const ToolRow& row) : CLine(StoredType(row), TraitsOf(row)), m_row(row), m_tool(row.tool()) {}

const ToolRow& ToolLine::PresentRow() const { return m_nType == ID_TOOL_LINE ? *FindTool(UINT(GetToolType())) : m_row; }

std::string ToolLine::GetToolName() const { return PresentRow().name; }

bool ToolLine::HasFactoryColor(size_t piece) const {
    const ToolRow& row = PresentRow();
    return Pieces()[piece].color == row.tool().FactoryLine(row).Pieces()[piece].color;
}

bool ToolLine::Derive(const ChartAxes& axes) {
    Sketch sketch(*this, &axes);
    m_tool.Derive(sketch);
    EditPieces()[0].Set(CChartLine::kAwaitsBars, false);
    return true;
}

// ---- Settings

int ToolLine::EditProperties(const CDataPane* pane, bool forSeveral) {
    const std::shared_ptr<ToolValues> values = m_tool.Copy(m_tool.Defaults());
    m_tool.Take(*values, *this);
    const int answer = RunToolDialog(m_tool, *values, pane, forSeveral);
    if (answer == IDOK) m_tool.Give(*values, *this, Tool::Giving::kChanged);
    return answer;
}

// Anchors stay as they are unless a value has changed that they follow from.
void ToolLine::ApplyProperties(const CLine& edited, bool withText) {
    const std::shared_ptr<ToolValues> values = m_tool.Copy(m_tool.Defaults());
    m_tool.Take(*values, edited);
    if (!m_tool.Give(*values, *this, withText ? Tool::Giving::kChanged : Tool::Giving::kChangedButOwn)) return;
    Sketch prices(*this, nullptr);
    m_tool.Derive(prices);
    if (m_tool.Describe().settingsMoveTimes) EditPieces()[0].Set(CChartLine::kAwaitsBars, true);
}

// ---- Files

void ToolLine::Save(StreamData& stream) const {
    stream.PutLong(int32_t(m_nType));
    WriteLineRecord(stream, m_tool.Describe().record, *this);
}

bool ToolLine::Load(StreamData& stream) {
    if (!Complete(ReadLineRecord(stream, m_tool.Describe().record, *this, m_tool.DefaultLine(m_row)))) return false;
    for (int point = 0; point < Traits().points; ++point)
        if (!GetPoint(point).IsSet()) return false;
    return std::ranges::all_of(Pieces(),
                               [](const CChartLine& piece) { return std::isfinite(piece.anchor1.pr) && std::isfinite(piece.anchor2.pr); });
}

// Older versions had fewer levels. The missing ones are the user's defaults, hidden, and lie like the last one that is there.
bool ToolLine::Complete(int piecesRead) {
    if (piecesRead < std::max(Traits().points - 1, 1)) return false;
    const size_t sound = size_t(m_tool.SoundPieces(*this, piecesRead));
    if (sound == Pieces().size()) return true;
    std::vector<CChartLine>& pieces = EditPieces();
    const CChartLine last = pieces[sound - 1];
    for (size_t i = sound; i < pieces.size(); ++i) {
        CChartLine& piece = pieces[i] = m_tool.DefaultLine(m_row).Pieces()[i];
        piece.anchor1 = last.anchor1;
        piece.anchor2 = last.anchor2;
        if (piece.kind == last.kind && piece.IsLevel()) {
            piece.flags = last.flags;
            piece.factor = last.factor;
        }
        piece.Set(CChartLine::kVisible | CChartLine::kAlertLevel, false);
    }
    Frame().MarkWorkspaceDirty();
    return true;
}
