#include "daskel/tables/AuthRtDel.h"

#include "daskel/base/FeedState.h"
#include "daskel/base/Texts.h"
#include "formats/tables/ParamFile.h"

int CAuthRtDel::Load(const std::string& path) {
    ParamFile file(-1, ParamKind::RtDelCode);
    ParamRecord entry;
    int read = file.OpenAndRead(path, ParamKind::Any, entry);
    if (read == kParamOk && entry.kind != ParamKind::String) return kNoTable;
    int result = read;
    m_realTimeCodes = {};
    m_title.clear();
    for (; read == kParamOk; read = file.ReadNextAny(entry)) {
        if (entry.kind == ParamKind::String) {
            if (!Contains(entry.Text(), "Zentrik RtDelCode Table")) continue;
            m_title = entry.Text();
            result = kLoaded;
        } else if (entry.kind != ParamKind::RtDelCode) {
            break;
        } else if (const int delayed = entry.numbers[2]; delayed > 0 && delayed < std::ssize(m_realTimeCodes)) {
            m_realTimeCodes[size_t(delayed)] = uint16_t(entry.numbers[1]);
        }
    }
    return result;
}

int CAuthRtDel::GetRealTimeCode(int delayedCode) const {
    return delayedCode > 0 && delayedCode < std::ssize(m_realTimeCodes) ? m_realTimeCodes[size_t(delayedCode)] : 0;
}

bool AcceptsService(const CAuthRtDel& twins, const FeedState& feed, int incoming, int stored, bool delayed) {
    if (incoming == 0) return stored != 0 && delayed == (twins.GetRealTimeCode(stored) != 0);
    if (incoming < 0 || incoming == stored || !feed.authorized) return true;
    const int twin = twins.GetRealTimeCode(incoming);
    return feed.IsCodeAuthorized(incoming) && !(twin > 0 && feed.IsCodeAuthorized(twin));
}
