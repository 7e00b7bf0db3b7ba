#include "platform/tools/Command.h"

#include "externals/frostel/crypt/CryptedReport.h"
#include "externals/statlib/Scrambling.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

int Report(const Arguments& args) {
    const std::string &source = args[0], &target = args[1];
    std::string bytes;
    if (!ReadWholeFile(source, bytes)) return Fail("cannot read " + source);
    if (Lower(PathExt(source)) == ".pkt") {
        statlib::ScrambleBuffer(bytes);
    } else {
        if (!frostel::IsCryptedReport(bytes)) return Fail(source + " is neither a report nor a .pkt; a .pkz is opened with unzip");
        const std::string keyFile = args.size() > 2 ? args[2] : SuiteFolder() + frostel::kPrivateKeyFile;
        std::string key;
        if (!ReadWholeFile(keyFile, key)) return Fail("cannot read the private key " + keyFile);
        frostel::CryptResult archive = frostel::DecryptReport(bytes, key);
        if (!archive) return Fail(archive.error);
        bytes = std::move(archive.bytes);
    }
    return WriteWholeFile(target, bytes) ? 0 : Fail("cannot write " + target);
}

const Command kRows[] = {
    {"report", "<file> <to> [private key]", "turns a received crash report into its ZIP, and a .pkt into the plain packet", Report},
};
const CommandRows s_rows(kRows);

} // namespace
