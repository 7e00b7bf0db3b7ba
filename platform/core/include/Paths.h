// Program text names files with drives, backslashes and any case; NativePath turns that into a real path under every operation.
#pragma once
#include <string>
#include <string_view>

std::string NativePath(std::string_view text); // in UTF-8, for the system's calls; FromUtf8 makes program text of it again
std::string PathFolder(std::string_view path); // with its separator; "" when there is none
std::string PathTail(std::string_view path);
std::string PathExt(std::string_view path); // with the dot
std::string PathJoin(std::string_view folder, std::string_view name);
std::string AbsolutePath(std::string_view path); // one that stays true for other programs and later runs
bool SamePath(std::string_view a, std::string_view b);
std::string SafeFileName(std::string_view text); // for names made from a symbol, a title or a server's text
