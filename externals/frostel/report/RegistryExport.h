// Keys of the registry as the text that a registry editor imports. Values with "password" in their name are left out.
#pragma once
#include <string>

namespace frostel {

// Appends the key, like "HKCU\Software\Zentrik", with all below it. False when it can't be read whole; what was written stays.
bool ExportRegistryKey(const std::string& fileName, const std::string& keyText);

} // namespace frostel
