// Asks for the text file of a data export or import and its options. Folder, format and options are remembered from one time to the next.
#pragma once
#include <cstdint>
#include <string>

class CWnd;

// As it stands in the registry.
struct ExportOptions {
    char folder[260] = "";
    int32_t format = 0; // 0 blanks, 1 commas, 2 tabs
    int32_t totalBars = 250;
    int32_t leadingZeros = 1, decimal = 1, fourDigitYears = 1, newestFirst = 0;
    int32_t chunkBars = 1000, checkMs = 500;
    int32_t openInEditor = 0, closeWhenDone = 0;

    char Separator() const { return " ,\t"[format]; }
};

enum class ExportKind { Bars, Ticks, Quotes, Import };

// `path` comes with the proposed name, without folder and extension. False: cancelled, and nothing has changed.
// `part` tells which data they will be.
bool AskExportFile(CWnd* parent, ExportKind kind, std::string& path, ExportOptions& options, const std::string& part = "");
