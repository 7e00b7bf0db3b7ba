#include "ravolt/panes/LineGroup.h"

#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>

// Whatever its colours and levels.
static bool IsSameDrawing(const CLine& a, const CLine& b) {
    if (a.GetToolType() != b.GetToolType()) return false;
    for (int point = 0; point < a.Traits().points; ++point)
        if (a.GetPoint(point).tm != b.GetPoint(point).tm || a.GetPoint(point).pr != b.GetPoint(point).pr) return false;
    return true;
}

void CLineGroup::AddMissingLinesOf(CLineGroup& other) {
    const auto held = std::ptrdiff_t(m_Lines.size());
    for (auto& line : other.m_Lines)
        if (std::none_of(m_Lines.begin(), m_Lines.begin() + held, [&](const auto& old) { return IsSameDrawing(*old, *line); }))
            m_Lines.push_back(std::move(line));
    other.m_Lines.clear();
}

std::unique_ptr<CLineGroup> CLineGroup::Clone() const {
    auto copy = std::make_unique<CLineGroup>();
    copy->m_strSymbol = m_strSymbol;
    copy->m_nIndex = m_nIndex;
    copy->m_isUnseen = m_isUnseen;
    for (const auto& line : m_Lines) copy->m_Lines.push_back(line->Clone());
    return copy;
}

CLine* CLineGroup::Find(uint64_t id) const {
    const auto found = std::ranges::find(m_Lines, id, &CLine::Id);
    return found != m_Lines.end() ? found->get() : nullptr;
}

void CLineGroup::Delete(const CLine* line) {
    std::erase_if(m_Lines, [&](const auto& held) { return held.get() == line; });
}

void CLineGroup::SetMinimizedAll(bool minimized) {
    for (const auto& line : m_Lines) line->SetMinimized(minimized);
}

std::vector<CLine*> CLineGroup::GetLinesOfSameType(const CLine* line) const {
    std::vector<CLine*> found;
    for (const auto& held : m_Lines)
        if (line && held->GetToolType() == line->GetToolType()) found.push_back(held.get());
    return found;
}

// Tools of several pieces keep the colours and styles of each piece.
void CLineGroup::ApplyProperties(std::optional<int> width, std::optional<COLORREF> color, std::optional<int> penStyle) {
    for (const auto& line : m_Lines)
        for (CChartLine& piece : line->EditPieces()) {
            piece.width = width.value_or(piece.width);
            if (line->Pieces().size() > 1) continue;
            piece.color = color.value_or(piece.color);
            piece.penStyle = penStyle.value_or(piece.penStyle);
        }
}

void CLineGroup::Save(StreamData& stream) const {
    const int block = stream.OpenBlock();
    stream.PutString(m_strSymbol);
    stream.PutLong(int32_t(m_Lines.size()));
    for (const auto& line : m_Lines) line->Save(stream);
    stream.PutLong(m_nIndex);
    stream.CloseBlock(block);
}

// Symbols with a prefix of another service are kept in the local one's form.
static std::string LocalSymbol(const std::string& symbol) {
    std::string prefix;
    SplitSymbolPrefix(symbol, prefix);
    if (prefix.empty() || CompareNoCase(prefix, "RV") == 0 || !pArkwellClient) return symbol;
    const std::string local = pArkwellClient->GetZentrikSymbol(symbol);
    return local.empty() ? symbol : prefix + ":" + local;
}

bool CLineGroup::Load(StreamData& stream) {
    const int block = stream.OpenBlock();
    m_strSymbol = LocalSymbol(stream.GetString());
    for (int count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) {
        const int tool = stream.GetLong();
        if (auto line = CreateLine(nullptr, UINT(tool))) {
            if (line->Load(stream))
                AddLine(std::move(line));
            else
                Frame().RecordWorkspaceContentProblem(Format("Damaged drawing '%s' of %s (deleted)", line->GetToolName(), m_strSymbol));
        } else {
            Frame().RecordWorkspaceContentProblem(Format("Drawing tool type %d (deleted)", tool));
            stream.CloseBlock(stream.OpenBlock());
        }
    }
    m_nIndex = stream.GetLong();
    stream.CloseBlock(block);
    return !m_Lines.empty();
}
