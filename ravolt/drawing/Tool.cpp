#include "ravolt/drawing/Tool.h"

#include "ravolt/drawing/ToolLine.h"

#include <cmath>

Tool::Tool(Description description, std::shared_ptr<ToolValues> factory, Copier copy)
    : m_description(std::move(description)), m_copy(copy), m_factory(factory), m_defaults(factory) {
    std::vector<StoredMember> members;
    for (const Setting& setting : m_description.settings)
        if (!setting.stored.place.path.empty()) members.push_back(setting.stored);
    m_stored = StoredMembers(std::move(members));
}

std::unique_ptr<ToolLine> Tool::MakeLine(const ToolRow& row) const { return std::make_unique<ToolLine>(row); }

void Tool::Take(ToolValues& values, const CLine& line) const {
    for (const Setting& setting : m_description.settings)
        if (setting.place.get) setting.stored.field.Set(&values, setting.place.get(line));
}

bool Tool::Give(const ToolValues& values, CLine& line, Giving what) const {
    bool derive = false;
    for (const Setting& setting : m_description.settings) {
        const LinePlace& place = setting.place;
        if (!place.set || (place.own && what == Giving::kChangedButOwn)) continue;
        const DlgValue value = setting.stored.field.Get(&values);
        if (what != Giving::kAll && value == place.get(line)) continue;
        place.set(line, value);
        derive |= place.derives;
    }
    return derive;
}

// ---- Defaults

std::shared_ptr<ToolLine> Tool::LineWith(const ToolRow& row, const ToolValues& values) const {
    std::shared_ptr<ToolLine> line = MakeLine(row);
    for (const Shape& shape : m_description.shapes) line->EditPieces().resize(size_t(shape.pieces.end), shape.piece);
    Give(values, *line, Giving::kAll);
    return line;
}

const ToolLine& Tool::FactoryLine(const ToolRow& row) const {
    if (!m_factoryLine) m_factoryLine = LineWith(row, *m_factory);
    return *m_factoryLine;
}

const ToolLine& Tool::DefaultLine(const ToolRow& row) const {
    if (!m_defaultLine) m_defaultLine = LineWith(row, *m_defaults);
    return *m_defaultLine;
}

void Tool::SetDefaults(const ToolValues& values) {
    m_defaults = m_copy(values);
    m_defaultLine.reset();
}

// Could the user have entered it?
static bool Fits(const Setting& setting, const DlgValue& value) {
    if (std::holds_alternative<std::string>(value)) return true;
    const double number = std::holds_alternative<double>(value) ? std::get<double>(value) : double(std::get<int64_t>(value));
    if (!std::isfinite(number)) return false;
    if (!setting.row) return true;
    if (setting.row->kind == DlgRow::kPenStyle) return number >= int(PS_SOLID) && number <= int(PS_DASHDOTDOT);
    return !setting.row->limited || (number >= setting.row->low && number <= setting.row->high);
}

void Tool::LoadDefaults(StreamData& stream) {
    const std::shared_ptr<ToolValues> values = m_copy(*m_defaults);
    Read(stream, *values);
    for (const Setting& setting : m_description.settings)
        if (const DlgField& member = setting.stored.field; member && !Fits(setting, member.Get(values.get())))
            member.Set(values.get(), member.Get(m_factory.get()));
    SetDefaults(*values);
}
