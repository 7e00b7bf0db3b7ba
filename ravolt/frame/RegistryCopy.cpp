#include "ravolt/frame/RegistryCopy.h"

#include "platform/core/include/Registry.h"
#include "platform/core/include/ReplaceAll.h"

static bool CopyRegistryValues(CRegKey& from, CRegKey& to) {
    std::string name;
    std::vector<uint8_t> data;
    for (DWORD index = 0, type = 0;; ++index) {
        if (const int result = from.EnumValue(index, name, type, data); result != kRegOk) return result == kRegNoMore;
        if (to.SetRaw(name, type, data.data(), DWORD(data.size())) != kRegOk) return false;
    }
}

bool CopyRegistryTree(int fromRoot, const std::string& fromPath, int toRoot, const std::string& toPath, const std::string& find,
                      const std::string& replace) {
    CRegKey from, to;
    if (!from.Open(fromRoot, fromPath) || !to.Create(toRoot, toPath)) return false;
    std::string name;
    for (DWORD index = 0;; ++index) {
        if (const int result = from.EnumKey(index, name); result != kRegOk) return result == kRegNoMore && CopyRegistryValues(from, to);
        std::string renamed = name;
        ReplaceAll(renamed, find, replace);
        if (!CopyRegistryTree(fromRoot, fromPath + '\\' + name, toRoot, toPath + '\\' + renamed, find, replace)) return false;
    }
}
