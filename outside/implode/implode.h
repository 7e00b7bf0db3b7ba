// The imploded stream form of table files, stored passwords and the data manager's blocks.
#pragma once
#include <string>
#include <string_view>

// Both answer the number of bytes moved. Reading 0 bytes ends the input.
using ReadFn = unsigned (*)(char* buffer, unsigned* size, void* user);
using WriteFn = void (*)(char* buffer, unsigned* size, void* user);

enum ImplodeMode { kImplodeBinary = 0, kImplodeText = 1 };

int Implode(ReadFn read, WriteFn write, void* user, int literalMode, int dictionary); // 0; 1 bad dictionary size, 2 bad mode
int Explode(ReadFn read, WriteFn write, void* user);                                  // 0 to 4; 4 = the stream is damaged

bool ImplodeText(std::string_view in, std::string& out, int literalMode = kImplodeBinary, int dictionary = 4096);
bool ExplodeText(std::string_view in, std::string& out, size_t limit = 256u << 20);
