#include "ravolt/alerts/AlarmFile.h"

#include "platform/core/include/Paths.h"
#include "ravolt/base/StreamBlock.h"

namespace {

// The file repeats the bits of the delivery as switches, in this order.
constexpr AlarmEvent kSwitches[] = {ALARM_EVENT_SOUND, ALARM_EVENT_DIALOG, ALARM_EVENT_EXTRA, ALARM_EVENT_EMAIL};

bool IsSeen(const CAlarm& alarm) { return alarm.m_state == AlarmState::kSeen; }

// ---- Writing

void WriteAlarm(StreamData& stream, const CAlarm& alarm) {
    const StreamBlock block(stream);
    stream.PutShort(alarm.m_nField);
    stream.PutLong(alarm.m_nCondition);
    stream.PutDWord(alarm.m_dwTarget);
    stream.PutDWord(alarm.m_dwEvent);
    stream.PutString(alarm.m_strWorkspace);
    stream.PutDWord(alarm.m_tCreated.GetValue());
    stream.PutByte(alarm.m_nPriceType);
    stream.PutDWord(alarm.m_dwTriggerValue);
    stream.PutDWord(alarm.m_tTriggered.GetValue());
    stream.PutString(alarm.m_strSound);

    const StreamBlock rest(stream);
    stream.PutString(alarm.m_strComment);
    stream.PutString(alarm.m_strEmailRecipients);
    stream.PutString(alarm.m_strEmailMemo);
    stream.PutLong(alarm.m_bTriggerOnNextUpdate);
    for (const AlarmEvent event : kSwitches) stream.PutLong(alarm.Delivers(event));
    stream.PutLong(!alarm.IsPending());
    stream.PutString(alarm.m_strOwedMail);
    stream.PutLong(alarm.m_awaitsOtherSide);
    stream.PutLong(alarm.m_lastDay);
    stream.PutDWord(alarm.m_countedOn.GetValue());
    stream.PutLong(alarm.m_awaitedExtreme == AwaitedExtreme::kNext);
    stream.PutDWord(alarm.m_dwExtreme);
}

void WriteBlock(StreamData& stream, std::span<const CAlarmSymbol* const> symbols, bool seen) {
    std::vector<std::pair<const CAlarmSymbol*, int32_t>> counted;
    for (const CAlarmSymbol* symbol : symbols)
        if (const auto count = std::ranges::count_if(symbol->m_alarms, [&](const auto& entry) { return IsSeen(entry.second) == seen; }))
            counted.emplace_back(symbol, int32_t(count));

    const StreamBlock block(stream);
    stream.PutLong(int32_t(counted.size()));
    for (const auto& [symbol, count] : counted) {
        const StreamBlock symbolBlock(stream);
        if (seen) {
            stream.PutString(symbol->m_strExpr);
            stream.PutString(symbol->m_strTitle);
        } else {
            stream.PutChar(symbol->m_strExpr.c_str(), uint32_t(symbol->m_strExpr.size() + 1));
        }
        stream.PutLong(count);
        for (const auto& [id, alarm] : symbol->m_alarms)
            if (IsSeen(alarm) == seen) WriteAlarm(stream, alarm);
        if (seen) continue;
        stream.PutLong(0); // whoever reads the alerts looks for one more, and skips what is there instead
        stream.PutString(symbol->m_strContract);
        stream.PutString(symbol->m_strTitle); // one whose alerts have all fired has no quote that would tell it
    }
}

// ---- Reading

// Calls `read` in each of the counted blocks that follow. False when count and blocks don't agree, or when `read` says so.
template <class Read> bool ReadCounted(StreamData& stream, Read read) {
    bool whole = true;
    int32_t count = stream.GetLong(-1);
    for (; stream.BytesLeft(); count -= count >= 0) {
        const StreamBlock block(stream);
        if (!block) return whole && count == 0; // something that a later version has added
        whole &= read();
    }
    return whole && count == 0;
}

// Nothing when the block ends too early: an alert with half of its values would fire at the wrong price, or twice.
std::optional<CAlarm> ReadAlarm(StreamData& stream, bool seen) {
    CAlarm alarm = CAlarm::WithDefaults(); // for what older files lack
    alarm.m_nField = stream.GetShort();
    alarm.m_nCondition = stream.GetLong();
    alarm.m_dwTarget = stream.GetDWord();
    alarm.m_dwEvent = stream.GetDWord();
    alarm.m_strWorkspace = stream.GetString();
    alarm.m_tCreated = stream.GetDWord();
    alarm.m_nPriceType = stream.GetByte(kPriceUndefined);
    alarm.m_dwTriggerValue = stream.GetDWord();
    alarm.m_tTriggered = stream.GetDWord();
    if (!stream.BytesLeft()) return std::nullopt;
    alarm.m_strSound = stream.GetString();

    bool fired = alarm.m_tTriggered != ETime();
    if (const StreamBlock rest(stream); rest) {
        alarm.m_strComment = stream.GetString();
        alarm.m_strEmailRecipients = stream.GetString();
        alarm.m_strEmailMemo = stream.GetString();
        alarm.m_bTriggerOnNextUpdate = stream.GetLong();
        for (size_t i = 0; i < std::size(kSwitches); ++i) stream.GetLong();
        fired = stream.GetLong(fired);
        alarm.m_strOwedMail = stream.GetString();
        alarm.m_awaitsOtherSide = stream.GetLong() != 0;
        alarm.m_lastDay = stream.GetLong();
        alarm.m_countedOn = stream.GetDWord();
        alarm.m_awaitedExtreme = stream.GetLong() ? AwaitedExtreme::kNext : AwaitedExtreme::kAny;
        alarm.m_dwExtreme = stream.GetDWord(alarm.m_dwTarget);
    }
    alarm.m_state = seen ? AlarmState::kSeen : fired ? AlarmState::kFired : AlarmState::kPending;
    return alarm;
}

std::string ReadExpression(StreamData& stream) {
    constexpr uint32_t kLongest = 12004; // as the client library has it
    std::string text(std::min(stream.BytesLeft(), kLongest), '\0');
    stream.GetChar(text.data(), uint32_t(text.size()));
    return text.c_str();
}

bool ReadBlock(StreamData& stream, std::vector<StoredAlarmSymbol>& symbols, bool seen) {
    const StreamBlock block(stream);
    return block && ReadCounted(stream, [&] {
               StoredAlarmSymbol symbol{seen ? stream.GetString() : ReadExpression(stream)};
               if (seen) symbol.title = stream.GetString();
               if (symbol.expression.empty()) return false;
               const bool whole = ReadCounted(stream, [&] {
                   const std::optional<CAlarm> alarm = ReadAlarm(stream, seen);
                   if (alarm) symbol.alarms.push_back(*alarm);
                   return alarm.has_value();
               });
               if (!seen) {
                   symbol.contract = stream.GetString();
                   symbol.title = stream.GetString();
               }
               symbols.push_back(std::move(symbol));
               return whole;
           });
}

} // namespace

StoredAlarms ReadAlarmFile(const std::string& path) {
    StoredAlarms stored;
    StreamData stream;
    if (!stream.Open(path, false)) return {.damaged = FileExists(path)};
    for (const bool seen : {false, true}) stored.damaged |= !ReadBlock(stream, stored.symbols, seen);
    stored.damaged |= stream.IsCut();
    return stored;
}

bool WriteAlarmFile(const std::string& path, std::span<const CAlarmSymbol* const> symbols) {
    StreamData stream;
    CreateFolders(PathFolder(path));
    if (!stream.Open(path, true)) return false;
    for (const bool seen : {false, true}) WriteBlock(stream, symbols, seen);
    return stream.Commit();
}
