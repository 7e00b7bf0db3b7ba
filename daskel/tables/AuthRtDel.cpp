#include "daskel/tables/AuthRtDel.h"

#include "daskel/Daskel.h"
#include "daskel/base/Texts.h"
#include "daskel/feed/DkSock.h"
#include "daskel/tables/DkTables.h"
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

bool AcceptsService(int incoming, int stored, bool delayed) {
    const auto twinOf = [](int code) { return g_tables ? g_tables->RealTimeCodes().GetRealTimeCode(code) : 0; };
    if (incoming == 0) return stored != 0 && (!g_tables || delayed == (twinOf(stored) != 0));
    if (incoming < 0 || incoming == stored || !g_link) return true;
    const int twin = twinOf(incoming);
    return g_link->IsCodeAuthorized(incoming) && !(twin > 0 && g_link->IsCodeAuthorized(twin));
}
