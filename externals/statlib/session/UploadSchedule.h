// When the archive of earlier sessions is uploaded: after a random delay, so that not all programs come at the opening bell.
#pragma once
#include "externals/statlib/HttpReportUploader.h"
#include "platform/core/include/File.h"

#include <random>

namespace statlib {

class UploadSchedule {
public:
    UploadSchedule(int tries, int64_t minimumDelay, int64_t maximumDelay); // seconds; the maximum itself is never drawn

    int64_t NextDelay();
    bool IsDue(); // the first call only draws a delay
    // True once the archive has been delivered; false too while no attempt is due, and when the tries are used up.
    bool TryUpload(CFile* archive, const std::string& reportUrl, UploadStatusCallback& callback);

private:
    int m_triesLeft;
    int64_t m_minimum, m_maximum;
    std::optional<int64_t> m_dueAfter;
    std::minstd_rand m_random{std::random_device()()};
};

} // namespace statlib
