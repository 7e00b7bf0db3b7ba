#include "daskel/records/Ping.h"

#include "daskel/base/CmdLine.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

using fields::Carried;
constexpr fields::Id kLoadTime = Carried(437), kCount = Carried(446), kUser = Carried(442), kServer = Carried(443);
constexpr fields::Id kEchoedNumbers[] = {Carried(426),       Carried(427), Carried(428), Carried(429),
                                         fields::ServerTime, Carried(444), kLoadTime};
constexpr fields::Id kEchoedTexts[] = {Carried(447), Carried(440), fields::ServerName, Carried(445)};
constexpr int kPingAction = 57;
constexpr char kWholeNumbers = 'e';

const FieldTable& PingTable() {
    static const FieldTable table = [] {
        std::vector<FieldRow> rows = {{fields::Letter, Cell::Letter},           {fields::Key, Cell::Symbol},
                                      {fields::UpdateTime, Cell::UpdateStamp},  {fields::TradeTime, Cell::TradeStamp},
                                      {fields::Status, Cell::Status},           {fields::Ticks, Cell::TickCount},
                                      {fields::TickHistory, Cell::TickHistory}, {fields::RecordId, Cell::RecordId},
                                      {fields::SourceId, Cell::Unsigned},       {kCount, Cell::Whole},
                                      {fields::PingSymbol, Cell::Text}};
        for (const fields::Id id : kEchoedNumbers) rows.push_back({id, Cell::Unsigned});
        for (const fields::Id id : kEchoedTexts) rows.push_back({id, Cell::Text});
        return FieldTable(rows, FieldTable::RowsOnly);
    }();
    return table;
}

} // namespace

CPing::CPing() : CQuoteRecord(PingTable(), kPing) {}

void CPing::Loaded() {
    if (GetSymbol().empty()) SetSymbol(Options().GetPingSymbol());
    baseCode = kWholeNumbers;
    SetNumber(kLoadTime, double(Now()));
}

int CPing::Update(RecordStore& store, UpdateMode mode) {
    if (!HasStatus()) statusBytes.fill(kStatusMark); // a record without prices goes out only with a status
    return CQuoteRecord::Update(store, mode);
}

std::string CPing::MakeActionText(const std::string& server) const {
    std::string text = Format("101,%d,VESKCOMMAND_ACTION,%d,%d,", fields::Command, fields::UpdateCode, kPingAction);
    const auto addText = [&](fields::Id id, std::string value) {
        std::ranges::replace(value, ',', ' ');
        text += Format("%d,%s,", id, value);
    };
    for (const fields::Id id : kEchoedNumbers)
        if (const MaybeNumber number = Number(id)) text += Format("%d,%.0f,", id, *number);
    for (const fields::Id id : kEchoedTexts)
        if (Has(id)) addText(id, std::string(Text(id)));
    addText(kUser, Options().internetUserName);
    addText(kServer, server);
    return text;
}

// For clients that can't read the short form.
int CPing::MakeBinaryBlock(uint32_t outputFlags, std::span<uint8_t> buffer, const OutputOptions& options) const {
    return MakeVesk(outputFlags | kOutTyped, buffer, options);
}

void CPing::WriteShortForm(ShortWriter& out, uint32_t outputFlags) const {
    constexpr int kEmptyGroups = 3;
    static const ShortGroups texts{.texts = {{Carried(440)}, {fields::ServerName}, {Carried(445)}, {fields::PingSymbol}}};
    static const ShortGroups numbers{
        .numbers = {{fields::SourceId}, {Carried(427)}, {Carried(429)}, {fields::ServerTime}, {Carried(444)}, {kLoadTime}}};
    out.SecondCount(kCount, Number(kCount));
    out.Status(ShortStatus(outputFlags) + issue.GetTickHistory() + Letter() + char(kStatusMark));
    for (int group = 0; group < kEmptyGroups; ++group) out.EmptyGroup();
    WriteShortGroups(out, texts, kOutTyped);
    WriteShortGroups(out, numbers, kOutTyped);
}
