// What documents and templates share as files: the header, reading and replacing a whole file, and telling why that failed.
#pragma once
#include "platform/core/include/Archive.h"

#include <functional>

// These throw CFileException or CArchiveException.
void WriteVersionHeader(CArchive& archive);
void CheckVersionHeader(CArchive& archive);
std::vector<uint8_t> ReadStoredFile(const std::string& path);
void WriteStoredFile(const std::string& path, const std::vector<uint8_t>& bytes); // after a failure the old file is as it was

[[noreturn]] inline void ThrowForeignFile() { throw CArchiveException{CArchiveException::Cause::BadIndex}; }

enum class FileAccess { Load, Save };
constexpr char kOpenFailed[] = "Failed to open document.";

// Both run `work` and catch what it throws. The first answers the text for the user, empty after success; the second shows it.
std::string FailureOf(FileAccess access, const std::string& path, const std::function<void()>& work);
bool TryAndTell(FileAccess access, const std::string& path, const std::function<void()>& work);

// The file dialog for the kind of file that this resource's string describes. Empty when the user cancels.
std::string AskForPath(FileAccess access, UINT resource, const std::string& title, const std::string& proposal = "");
