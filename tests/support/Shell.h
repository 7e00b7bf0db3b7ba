// For tests that hold the suite's files against standard tools.
#pragma once
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"

#include <cstdio>
#include <string>

inline std::string Quoted(const std::string& path) { return "'" + NativePath(path) + "'"; }

// What the command writes to standard output and error.
inline std::string Shell(const std::string& command) {
    std::string output;
    FILE* pipe = popen(("(" + command + ") 2>&1").c_str(), "r");
    char block[4096];
    for (size_t got; pipe && (got = fread(block, 1, sizeof block, pipe)) > 0;) output.append(block, got);
    if (pipe) pclose(pipe);
    return output;
}

inline std::string FileText(const std::string& path) {
    std::string text;
    return ReadWholeFile(path, text) ? text : "missing: " + path;
}
