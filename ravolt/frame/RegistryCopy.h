// Copies a key of the registry with all that lies below it.
#pragma once
#include <string>

// In the names of subkeys every `find` becomes `replace`. A failure ends the copy; what was copied until then stays.
[[nodiscard]] bool CopyRegistryTree(int fromRoot, const std::string& fromPath, int toRoot, const std::string& toPath,
                                    const std::string& find, const std::string& replace);
