#include "quillmod/tables/ExplodeFile.h"

#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "quillmod/base/Logging.h"

int ExplodeFile(const std::string& source, const std::string& target, int mode) {
    if (mode != 1) return 0;
    struct {
        CFile in, out;
        bool failed = false;
    } files;
    if (!files.in.Open(source, CFile::modeRead | CFile::shareDenyWrite)) return -2;
    if (!files.out.Open(target, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive)) return -3;

    const int error = Explode(
        [](char* buffer, unsigned* size, void* user) {
            const int count = static_cast<decltype(files)*>(user)->in.Read(buffer, int(*size));
            if (count < 0) TraceMessage("Failed Read in ReadData\n");
            return unsigned(std::max(count, 0));
        },
        [](char* buffer, unsigned* size, void* user) {
            auto& written = *static_cast<decltype(files)*>(user);
            if (written.failed || written.out.Write(buffer, int(*size))) return;
            written.failed = true;
            TraceMessage("Failed Write in WriteData.\n");
        },
        &files);
    if (error) TraceMessage(" Returned from Explode, Error=%u\n", error);
    return error || files.failed ? -4 : 1;
}
