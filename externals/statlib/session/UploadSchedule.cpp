#include "externals/statlib/session/UploadSchedule.h"

#include "externals/statlib/session/PacketStore.h"
#include "platform/core/include/Clock.h"

namespace statlib {

UploadSchedule::UploadSchedule(int tries, int64_t minimumDelay, int64_t maximumDelay)
    : m_triesLeft(tries), m_minimum(std::max<int64_t>(minimumDelay, 0)), m_maximum(std::max(maximumDelay, m_minimum + 1)) {}

int64_t UploadSchedule::NextDelay() {
    constexpr int64_t kWidestSpread = 32768;
    const int64_t delay = m_minimum + int64_t(m_random()) % std::min(m_maximum - m_minimum, kWidestSpread);
    m_dueAfter = Now() + delay;
    return delay;
}

bool UploadSchedule::IsDue() {
    const bool due = m_dueAfter && Now() > *m_dueAfter;
    if (due || !m_dueAfter) NextDelay();
    return due;
}

bool UploadSchedule::TryUpload(CFile* archive, const std::string& reportUrl, UploadStatusCallback& callback) {
    if (!archive || m_triesLeft <= 0 || !IsDue()) return false;
    --m_triesLeft;
    const std::optional<std::string> bytes = ReadAll(*archive);
    return bytes && HttpReportUploader(*bytes, callback).Upload(reportUrl + "/crashdb/1.0/xs");
}

} // namespace statlib
