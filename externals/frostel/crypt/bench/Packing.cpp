#include "externals/frostel/common/Sessions.h"
#include "externals/frostel/crypt/CryptedReport.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <benchmark/benchmark.h>
#include <cryptopp/default.h>
#include <random>
#include <zlib.h>

static const std::string& TwentyMegabytes() {
    static const std::string text = [] {
        std::minstd_rand random;
        std::string lines;
        while (lines.size() < 20 << 20) lines += Format("%u;ravolt;OnQuote;%u;price %u\n", lines.size(), random() % 900, random());
        return lines;
    }();
    return text;
}

static void ZlibAndCipherAlone(benchmark::State& state) {
    const std::string& text = TwentyMegabytes();
    for (auto _ : state) {
        std::vector<Bytef> packed(compressBound(text.size()));
        uLongf size = packed.size();
        compress(packed.data(), &size, reinterpret_cast<const Bytef*>(text.data()), text.size());
        std::string encrypted;
        CryptoPP::StringSource(packed.data(), size, true,
                               new CryptoPP::LegacyEncryptorWithMAC("passphrase", new CryptoPP::StringSink(encrypted)));
    }
}
BENCHMARK(ZlibAndCipherAlone)->Unit(benchmark::kMillisecond)->Iterations(3);

// At most 1.3 times the one above.
static void PackAndEncryptReport(benchmark::State& state) {
    const frostel::MonitorSettings settings = {
        .reportRoot = TempFolder(), .workingFolder = TempFolder() + "1/", .sentFolder = TempFolder()};
    if (!CreateFolders(settings.workingFolder) || !WriteWholeFile(settings.workingFolder + "log.csv", TwentyMegabytes())
        || !WriteWholeFile(WindowsFolder() + frostel::kPublicKeyFile, frostel::MakeReportKeys().publicKey))
        return state.SkipWithError("cannot write the session");
    for (auto _ : state)
        if (!frostel::EncryptReportFile(frostel::WriteReportArchive(settings, {settings.workingFolder}).value_or("")))
            state.SkipWithError("no report");
}
BENCHMARK(PackAndEncryptReport)->Unit(benchmark::kMillisecond)->Iterations(3);
