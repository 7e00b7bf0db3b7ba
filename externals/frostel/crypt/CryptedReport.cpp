// All numbers have 32 bits:  "FRTL", version, key length, key offset, data length, data offset, key block, data block, 0, checksum.
#include "externals/frostel/crypt/CryptedReport.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <cryptopp/default.h>
#include <cryptopp/hex.h>
#include <cryptopp/osrng.h>
#include <cryptopp/rsa.h>
#include <zlib.h>

namespace frostel {
namespace {

namespace cpp = CryptoPP;

constexpr std::string_view kTag = "FRTL";
constexpr uint32_t kVersion = 1;
constexpr size_t kHeadSize = 24, kTailSize = 8, kPassphraseSize = 16;
constexpr size_t kLargestArchive = 0xFFFF0000; // leaves room for the rest below four gigabytes
constexpr unsigned kKeyBits = 1024;            // what the report server reads

CryptResult Failure(std::string error) { return {.error = std::move(error)}; }

const cpp::byte* Bytes(std::string_view text) { return reinterpret_cast<const cpp::byte*>(text.data()); }

// Takes over the filter, as all of this library's chains do.
void Feed(std::string_view bytes, cpp::BufferedTransformation* filter) { cpp::StringSource(Bytes(bytes), bytes.size(), true, filter); }

// The register of CRC-32 without its last inversion.
uint32_t Checksum(std::string_view bytes) { return ~uint32_t(crc32_z(0, Bytes(bytes), bytes.size())); }

template <class Key> std::optional<Key> ReadKey(std::string_view hexadecimal) {
    constexpr unsigned kQuickCheck = 0;
    try {
        cpp::StringSource der(Bytes(hexadecimal), hexadecimal.size(), true, new cpp::HexDecoder);
        Key key;
        key.Load(der);
        if (key.Validate(cpp::NullRNG(), kQuickCheck)) return key;
    } catch (const std::exception&) {}
    return std::nullopt;
}

std::string KeyText(const cpp::CryptoMaterial& key) {
    std::string text;
    cpp::HexEncoder encoder(new cpp::StringSink(text));
    key.Save(encoder);
    encoder.MessageEnd();
    return text;
}

} // namespace

CryptResult EncryptReportFile(const std::string& path) {
    const std::string keyFile = WindowsFolder() + kPublicKeyFile;
    std::string key, archive;
    if (!ReadWholeFile(keyFile, key)) return Failure("The report server's public key is missing: " + keyFile);
    const auto unreadable = [&path](const char* text, int error) { return Failure(Format("%s%s0x%08X", text, path, error)); };
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return unreadable("can`t open file: ", file.Error());
    if (file.GetLength() < 0) return unreadable("can`t get file size: ", file.Error());
    if (file.GetLength() == 0) return unreadable("file is empty: ", kFileOk);
    if (!ReadWholeFile(path, archive)) return unreadable("can`t read file: ", kFileRefused);
    return EncryptReport(archive, key);
}

CryptResult EncryptReport(std::string_view archive, std::string_view publicKey) try {
    const auto key = ReadKey<cpp::RSA::PublicKey>(publicKey);
    if (!key) return Failure(Format("The report server's public key is damaged: %s", kPublicKeyFile));
    if (archive.size() > kLargestArchive) return Failure("The report is too large.");
    cpp::AutoSeededRandomPool random;
    std::string passphrase(kPassphraseSize, 0);
    random.GenerateBlock(reinterpret_cast<cpp::byte*>(passphrase.data()), passphrase.size());

    constexpr size_t kRoomForKeyAndPadding = 4096;
    std::string report(kHeadSize, 0);
    report.reserve(archive.size() + kRoomForKeyAndPadding);
    const cpp::RSAES_OAEP_SHA_Encryptor encryptor(*key);
    Feed(passphrase, new cpp::PK_EncryptorFilter(random, encryptor, new cpp::HexEncoder(new cpp::StringSink(report))));
    const size_t dataOffset = report.size();
    Feed(archive, new cpp::LegacyEncryptorWithMAC(Bytes(passphrase), passphrase.size(), new cpp::StringSink(report)));

    ByteWriter head(report.data(), kHeadSize);
    head.Write(kTag.data(), kTag.size());
    for (const size_t number : {size_t(kVersion), dataOffset - kHeadSize, kHeadSize, report.size() - dataOffset, dataOffset})
        head.U32(uint32_t(number));
    report.resize(report.size() + kTailSize);
    const size_t checked = report.size() - sizeof(uint32_t);
    Put32le(&report[checked], Checksum({report.data(), checked}));
    return {.bytes = std::move(report)};
} catch (const std::exception& error) { return Failure(error.what()); }

bool IsCryptedReport(std::string_view bytes) { return bytes.starts_with(kTag); }

CryptResult DecryptReport(std::string_view report, std::string_view privateKey) {
    if (!IsCryptedReport(report)) return Failure("This is no encrypted report.");
    ByteReader in(report.substr(kTag.size()));
    const uint64_t version = in.U32(), keyLength = in.U32(), keyOffset = in.U32(), dataLength = in.U32(), dataOffset = in.U32();
    if (!in.bad && version != kVersion) return Failure(Format("The report has the unknown version %u.", version));
    if (in.bad || keyOffset != kHeadSize || dataOffset != kHeadSize + keyLength || report.size() != dataOffset + dataLength + kTailSize)
        return Failure("The report's length is wrong: it is cut off or damaged.");
    const size_t checked = report.size() - sizeof(uint32_t);
    if (Get32le(&report[checked]) != Checksum(report.substr(0, checked))) return Failure("The report's checksum is wrong: it is damaged.");
    const auto key = ReadKey<cpp::RSA::PrivateKey>(privateKey);
    if (!key) return Failure("This is no private key, or it is damaged.");

    std::string passphrase, archive;
    try {
        cpp::AutoSeededRandomPool random;
        const cpp::RSAES_OAEP_SHA_Decryptor decryptor(*key);
        Feed(report.substr(keyOffset, keyLength),
             new cpp::HexDecoder(new cpp::PK_DecryptorFilter(random, decryptor, new cpp::StringSink(passphrase))));
    } catch (const std::exception&) { return Failure("The report was encrypted for another key."); }
    try {
        Feed(report.substr(dataOffset, dataLength),
             new cpp::LegacyDecryptorWithMAC(Bytes(passphrase), passphrase.size(), new cpp::StringSink(archive)));
    } catch (const std::exception&) { return Failure("The report's content has been changed."); }
    return {.bytes = std::move(archive)};
}

ReportKeys MakeReportKeys(std::string_view privateKey) {
    auto key = ReadKey<cpp::RSA::PrivateKey>(privateKey);
    if (cpp::AutoSeededRandomPool random; !key) key.emplace().GenerateRandomWithKeySize(random, kKeyBits);
    return {KeyText(cpp::RSA::PublicKey(*key)), KeyText(*key)};
}

} // namespace frostel
