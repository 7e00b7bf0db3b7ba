#include "platform/core/include/Registry.h"

#include "platform/core/files/Native.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/store/RegistryText.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <dirent.h>
#include <filesystem>
#include <unistd.h>

namespace {

// The file `values` of a key: the key's name as it was first written, then a line for each value.
class KeyFile {
public:
    explicit KeyFile(const std::string& folder) : m_path(folder + "values") { m_there = ReadNative(m_path, m_text); }

    bool IsThere() const { return m_there; }
    std::string KeyName() const { return FromUtf8(UnescapeText(std::string_view(m_text).substr(0, m_text.find('\n')))); }

    // The line of the value, or of the index-th one; empty when there is none.
    std::string_view Find(const std::string& name) const {
        const std::string wanted = EscapeText(name);
        return FindIf([&](std::string_view line) { return MeansName(line.substr(0, line.find('\t')), wanted); });
    }
    std::string_view At(DWORD index) const {
        return FindIf([&](std::string_view) { return index-- == 0; });
    }

    int Put(const std::string& keyName, const std::string& name, DWORD type, std::span<const uint8_t> data) {
        if (!m_there && access(m_path.c_str(), F_OK) == 0) return kRegMissing; // unreadable is not empty
        if (m_text.empty()) m_text = EscapeText(ToUtf8(keyName));
        if (!m_text.ends_with('\n')) m_text += '\n'; // edited by hand
        const std::string value = ValueText(type, data);
        const std::string_view old = Find(name);
        if (old.empty()) {
            m_text += EscapeText(ToUtf8(name)) + "\t" + value + "\n";
        } else {
            const std::string_view oldValue = old.substr(old.find('\t') + 1);
            if (oldValue == value) return kRegOk;
            m_text.replace(size_t(oldValue.data() - m_text.data()), oldValue.size(), value);
        }
        return Save();
    }
    int Remove(const std::string& name) {
        const std::string_view old = Find(name);
        if (old.empty()) return kRegMissing;
        m_text.erase(size_t(old.data() - m_text.data()), old.size() + 1);
        return Save();
    }
    int SaveName(const std::string& keyName) {
        m_text = EscapeText(ToUtf8(keyName)) + "\n";
        return Save();
    }

private:
    template <class F> std::string_view FindIf(F test) const {
        const std::string_view text = m_text;
        for (size_t at = text.find('\n'); at < text.size() && ++at < text.size();) {
            const size_t end = std::min(text.find('\n', at), text.size());
            const std::string_view line = text.substr(at, end - at);
            if (line.find('\t') != std::string_view::npos && test(line)) return line;
            at = end;
        }
        return {};
    }
    int Save() const { return ReplaceNative(m_path, m_text) ? kRegOk : kRegMissing; }

    std::string m_path, m_text;
    bool m_there;
};

std::string LastStep(const std::string& folder) {
    const size_t end = folder.size() - 1, start = folder.rfind('/', end - 1) + 1;
    return UnescapeText(std::string_view(folder).substr(start, end - start));
}

std::string ShownName(const std::string& folder) {
    const KeyFile file(folder);
    return file.IsThere() ? file.KeyName() : LastStep(folder);
}

bool IsNativeFolder(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

} // namespace

bool CRegKey::Open(int root, const std::string& path) {
    m_folder = KeyFolder(root, path);
    m_keys.clear();
    if (!m_folder.empty() && IsNativeFolder(m_folder)) return true;
    m_folder.clear();
    return false;
}

bool CRegKey::Create(int root, const std::string& path) {
    if (Open(root, path)) return true;
    if (KeyFolder(root, "").empty()) return false;
    std::string done;
    for (const std::string& step : Split(path, '\\', false)) {
        done += "\\" + step;
        const std::string folder = KeyFolder(root, done);
        if (!MakeNativeFolders(folder, 0700)) return false;
        struct stat status;
        if (stat((folder + "values").c_str(), &status) == 0) continue;
        const FolderLock lock(folder);
        KeyFile file(folder);
        if (!file.IsThere() && file.SaveName(step) != kRegOk) return false;
    }
    return Open(root, path);
}

bool CRegKey::Read(const std::string& name, DWORD& type, std::vector<uint8_t>& data) const {
    if (!IsOpen()) return false;
    const KeyFile file(m_folder);
    const std::string_view line = file.Find(name);
    if (line.empty()) return false;
    if (ReadValueText(line.substr(line.find('\t') + 1), type, data)) return true;
    OutputDebugString("damaged value \"" + name + "\" in " + FromUtf8(m_folder) + "\n");
    return false;
}

int CRegKey::Query(const std::string& name, DWORD& type, void* data, DWORD& size) {
    std::vector<uint8_t> bytes;
    if (!Read(name, type, bytes)) return kRegMissing;
    const DWORD room = size;
    size = DWORD(bytes.size());
    if (!data) return kRegOk;
    if (room < size) return kRegMoreData;
    std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t*>(data));
    return kRegOk;
}

int CRegKey::SetRaw(const std::string& name, DWORD type, const void* data, DWORD size) {
    if (!IsOpen()) return kRegInvalid;
    const FolderLock lock(m_folder);
    if (!lock) return kRegMissing;
    return KeyFile(m_folder).Put(LastStep(m_folder), name, type, {static_cast<const uint8_t*>(data), size});
}

bool CRegKey::GetDword(const std::string& name, DWORD& out) {
    DWORD type;
    std::vector<uint8_t> data;
    if (!Read(name, type, data) || type != kRegDword || data.size() != 4) return false;
    out = Get32le(data.data());
    return true;
}

bool CRegKey::GetText(const std::string& name, std::string& out, DWORD max) {
    DWORD type;
    std::vector<uint8_t> data;
    if (!Read(name, type, data) || type != kRegText) return false;
    std::u16string text(data.size() / 2, 0);
    std::memcpy(text.data(), data.data(), text.size() * 2);
    text.resize(std::min(text.find(u'\0'), text.size()));
    if (max && text.size() > max) return false;
    out = From16(text);
    return true;
}

bool CRegKey::GetBinary(const std::string& name, void* data, DWORD size, DWORD* got) {
    std::vector<uint8_t> bytes;
    if (!GetBinary(name, bytes) || bytes.size() > size || (!got && bytes.size() != size)) return false;
    std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t*>(data));
    if (got) *got = DWORD(bytes.size());
    return true;
}

bool CRegKey::GetBinary(const std::string& name, std::vector<uint8_t>& out) {
    DWORD type;
    std::vector<uint8_t> data;
    if (!Read(name, type, data) || type != kRegBinary) return false;
    out = std::move(data);
    return true;
}

int CRegKey::SetDword(const std::string& name, DWORD value) { return SetRaw(name, kRegDword, &value, sizeof value); }

int CRegKey::SetText(const std::string& name, std::string_view value) {
    const std::u16string text = To16(value);
    return SetRaw(name, kRegText, text.c_str(), DWORD((text.size() + 1) * 2));
}

int CRegKey::SetBinary(const std::string& name, const void* data, DWORD size) { return SetRaw(name, kRegBinary, data, size); }

int CRegKey::EnumKey(DWORD index, std::string& name) {
    if (!IsOpen()) return kRegInvalid;
    if (!index || m_keys.empty()) {
        m_keys.clear();
        DIR* entries = opendir(m_folder.c_str());
        while (const dirent* entry = entries ? readdir(entries) : nullptr) {
            if (entry->d_name[0] != '.' && IsNativeFolder(m_folder + entry->d_name)) m_keys.emplace_back(entry->d_name);
        }
        if (entries) closedir(entries);
        std::sort(m_keys.begin(), m_keys.end());
    }
    if (index >= m_keys.size()) return kRegNoMore;
    name = ShownName(m_folder + m_keys[index] + "/");
    return kRegOk;
}

int CRegKey::EnumValue(DWORD index, std::string& name, DWORD& type, std::vector<uint8_t>& data) {
    if (!IsOpen()) return kRegInvalid;
    const KeyFile file(m_folder);
    const std::string_view line = file.At(index);
    if (line.empty()) return kRegNoMore;
    const size_t tab = line.find('\t');
    name = FromUtf8(UnescapeText(line.substr(0, tab)));
    if (ReadValueText(line.substr(tab + 1), type, data)) return kRegOk;
    type = 0; // damaged: listed, so that it can be found and deleted
    data.clear();
    return kRegOk;
}

int CRegKey::DeleteValue(const std::string& name) {
    if (!IsOpen()) return kRegInvalid;
    const FolderLock lock(m_folder);
    return lock ? KeyFile(m_folder).Remove(name) : int(kRegMissing);
}

int CRegKey::DeleteTree(int root, const std::string& path) {
    const std::string folder = KeyFolder(root, path);
    if (folder.empty() || folder == KeyFolder(root, "")) return kRegInvalid;
    if (!IsNativeFolder(folder)) return kRegMissing;
    // Out of sight at once, so that nobody finds half a tree.
    static std::atomic<unsigned> s_count;
    const std::string gone = NativeHome() + Format("registry/.gone~%x-%x", getpid(), ++s_count);
    if (rename(folder.c_str(), gone.c_str()) != 0) return kRegMissing;
    std::error_code ignored;
    std::filesystem::remove_all(gone, ignored);
    return kRegOk;
}
