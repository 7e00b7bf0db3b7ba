// Text, files and settings beside the bare calls that they stand for.
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <ctime>
#include <fcntl.h>
#include <unistd.h>

namespace {

void FormatText(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(Format("%s %.2f %d", "IBM", 123.45, 100));
}
BENCHMARK(FormatText);

void FormatText_Plain(benchmark::State& state) {
    char buffer[100];
    for (auto _ : state) {
        snprintf(buffer, sizeof buffer, "%s %.2f %d", "IBM", 123.45, 100);
        benchmark::DoNotOptimize(std::string(buffer));
    }
}
BENCHMARK(FormatText_Plain);

void AskTheTime(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(NowMs());
}
BENCHMARK(AskTheTime);

void AskTheTime_Plain(benchmark::State& state) {
    timespec now;
    for (auto _ : state) clock_gettime(CLOCK_REALTIME, &now);
}
BENCHMARK(AskTheTime_Plain);

void OpenFile(benchmark::State& state) {
    std::ignore = WriteWholeFile("c:\\Data\\x", "");
    CreateFolders("c:\\Data");
    std::ignore = WriteWholeFile("c:\\Data\\x", "x");
    for (auto _ : state) {
        CFile file;
        std::ignore = file.Open(state.range(0) ? "C:\\DATA\\X" : "c:\\Data\\x", CFile::modeRead);
    }
}
BENCHMARK(OpenFile)->Arg(0)->Arg(1)->ArgName("wrong case");

void OpenFile_Plain(benchmark::State& state) {
    const std::string path = NativePath("c:\\Data\\x");
    for (auto _ : state) close(open(path.c_str(), O_RDONLY));
}
BENCHMARK(OpenFile_Plain);

std::string Lines() {
    std::string text;
    for (int i = 0; i < 100000; i++) text += Format("SYM%d,NYSE,Some company's name,%d\r\n", i, i * 7);
    return text;
}

void ReadLines(benchmark::State& state) {
    std::ignore = WriteWholeFile("c:\\lines", Lines());
    std::string line;
    for (auto _ : state) {
        CFile file;
        std::ignore = file.Open("c:\\lines", CFile::modeRead | CFile::typeText);
        while (file.ReadLine(line)) benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(ReadLines)->Unit(benchmark::kMillisecond);

void ReadLines_Plain(benchmark::State& state) {
    char line[200];
    for (auto _ : state) {
        FILE* file = fopen(NativePath("c:\\lines").c_str(), "r");
        while (fgets(line, sizeof line, file)) benchmark::DoNotOptimize(line);
        fclose(file);
    }
}
BENCHMARK(ReadLines_Plain)->Unit(benchmark::kMillisecond);

void ReadSetting(benchmark::State& state) {
    CProfile profile("Company", "Program");
    for (int i = 0; i < state.range(0); i++) std::ignore = profile.WriteInt("Settings", "Value" + std::to_string(i), i);
    const std::string last = "Value" + std::to_string(state.range(0) - 1);
    for (auto _ : state) benchmark::DoNotOptimize(profile.GetInt("Settings", last, 0));
}
BENCHMARK(ReadSetting)->Arg(10)->Arg(300)->ArgName("values");

void WriteSetting(benchmark::State& state) {
    CProfile profile("Company", "Program");
    int i = 0;
    for (auto _ : state) std::ignore = profile.WriteInt("Settings", "Value1", ++i);
}
BENCHMARK(WriteSetting);

void ReadIni(benchmark::State& state) {
    for (int i = 0; i < 50; i++) std::ignore = WritePrivateProfileString("DASKEL", "Key" + std::to_string(i), "value", "daskel.ini");
    for (auto _ : state) benchmark::DoNotOptimize(GetPrivateProfileString("DASKEL", "Key49", "", 0, "daskel.ini"));
}
BENCHMARK(ReadIni);

} // namespace
