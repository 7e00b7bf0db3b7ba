#include "platform/core/files/Native.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>
#include <iterator>
#include <memory>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

// marker, nonce, tag, text: AES-256 in Galois counter mode
static constexpr std::string_view kMarker = "\1RP1"; // no typed text begins like this
static constexpr int kNonceSize = 12, kTagSize = 16;
using Key = std::array<uint8_t, 32>;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

static bool ReadKey(const std::string& path, Key& key) {
    std::string text;
    if (!ReadNative(path, text) || text.size() != key.size() || text == std::string(key.size(), 0)) return false;
    std::ranges::copy(text, key.begin());
    return true;
}

// Made on first use, and when a power cut has left an empty file: what was protected with the lost key is asked for again. Two programs may
// do that at once; the second takes what the first has made.
static bool UserKey(Key& key) {
    const std::string path = NativeHome() + "key";
    if (ReadKey(path, key)) return true;
    const FolderLock lock(NativeHome());
    if (ReadKey(path, key)) return true;
    return lock && RAND_bytes(key.data(), int(key.size())) == 1 && ReplaceNative(path, std::string(key.begin(), key.end()));
}

std::vector<uint8_t> ProtectData(std::span<const uint8_t> data) {
    Key key;
    uint8_t nonce[kNonceSize], tag[kTagSize];
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::vector<uint8_t> hidden(data.size());
    int size = 0;
    const bool good = UserKey(key) && RAND_bytes(nonce, sizeof nonce) == 1
                      && EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key.data(), nonce)
                      && EVP_EncryptUpdate(cipher.get(), hidden.data(), &size, data.data(), int(data.size()))
                      && EVP_EncryptFinal_ex(cipher.get(), nullptr, &size)
                      && EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kTagSize, tag);
    if (!good) return {};
    ByteWriter out;
    out.Write(kMarker.data(), kMarker.size());
    out.Write(nonce, sizeof nonce);
    out.Write(tag, sizeof tag);
    out.Write(hidden.data(), hidden.size());
    return out.Release();
}

bool UnprotectData(std::span<const uint8_t> data, std::vector<uint8_t>& out) {
    ByteReader in(data);
    const auto marker = in.Take(kMarker.size()), nonce = in.Take(kNonceSize), tag = in.Take(kTagSize), hidden = in.Take(in.Left());
    Key key;
    if (in.bad || std::memcmp(marker.data(), kMarker.data(), kMarker.size()) != 0 || !UserKey(key)) return false;
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::vector<uint8_t> plain(hidden.size());
    int size = 0;
    const bool good = EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key.data(), nonce.data())
                      && EVP_DecryptUpdate(cipher.get(), plain.data(), &size, hidden.data(), int(hidden.size()))
                      && EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kTagSize, const_cast<uint8_t*>(tag.data()))
                      && EVP_DecryptFinal_ex(cipher.get(), nullptr, &size) > 0;
    if (good) out = std::move(plain);
    return good;
}

uint32_t VolumeSerial() {
    // The machine's own number stays here; what leaves is drawn from it.
    static const uint32_t serial = [] {
        std::ifstream file("/etc/machine-id");
        std::string text{std::istreambuf_iterator<char>(file), {}};
        text = "volume " + (text.empty() ? ComputerName() : text);
        uint8_t digest[SHA256_DIGEST_LENGTH];
        SHA256(reinterpret_cast<const uint8_t*>(text.data()), text.size(), digest);
        return Get32le(digest);
    }();
    return serial;
}
