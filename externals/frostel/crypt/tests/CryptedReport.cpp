#include "externals/frostel/crypt/CryptedReport.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>
#include <zlib.h>

using namespace frostel;
using namespace testing;

static uint32_t ExpectedChecksum(const std::string& report) {
    return ~uint32_t(crc32(0, reinterpret_cast<const Bytef*>(report.data()), uInt(report.size() - 4)));
}

TEST(CryptedReport, HasItsLayoutAndOpensOnlyWholeAndWithItsKey) {
    const ReportKeys keys = MakeReportKeys();
    const std::string report = EncryptReport("z", keys.publicKey).bytes;
    ByteReader in(report);
    EXPECT_EQ(in.Text(4), "FRTL");
    for (const size_t number : {size_t(1), size_t(256), size_t(24), report.size() - 288, size_t(280)}) EXPECT_EQ(in.U32(), number);
    EXPECT_THAT(in.Text(256), MatchesRegex("[0-9A-F]{256}"));
    EXPECT_EQ(Get64le(&report[report.size() - 8]), uint64_t(ExpectedChecksum(report)) << 32);
    EXPECT_NE(EncryptReport("z", keys.publicKey).bytes.substr(280), report.substr(280));
    EXPECT_EQ(DecryptReport(report, keys.privateKey).bytes, "z");

    std::string changed = report;
    changed[changed.size() - 12] ^= 1;
    EXPECT_THAT(DecryptReport(changed, keys.privateKey).error, HasSubstr("checksum"));
    Put32le(&changed[changed.size() - 4], ExpectedChecksum(changed));
    EXPECT_THAT(DecryptReport(changed, keys.privateKey).error, HasSubstr("changed"));
    for (const size_t length : {5, 100}) EXPECT_THAT(DecryptReport(report.substr(0, length), keys.privateKey).error, HasSubstr("length"));
    EXPECT_THAT(DecryptReport(report, MakeReportKeys().privateKey).error, HasSubstr("another key"));
    EXPECT_THAT(DecryptReport(report, keys.publicKey).error, HasSubstr("no private key"));
}

TEST(CryptedReport, NeedsAKeyAndAnArchive) {
    const std::string keyFile = WindowsFolder() + kPublicKeyFile, archive = TempFolder() + "a.zip";
    EXPECT_THAT(EncryptReportFile(archive).error, HasSubstr("key is missing"));
    ASSERT_TRUE(WriteWholeFile(keyFile, "30819D"));
    EXPECT_EQ(EncryptReportFile(archive).error, "can`t open file: " + archive + "0x00000002");
    ASSERT_TRUE(WriteWholeFile(archive, ""));
    EXPECT_THAT(EncryptReportFile(archive).error, StartsWith("file is empty: " + archive));
    ASSERT_TRUE(WriteWholeFile(archive, "z"));
    EXPECT_THAT(EncryptReportFile(archive).error, HasSubstr("key is damaged"));

    // A key of another maker's tool, in lower case and in several lines.
    Shell("openssl genrsa 1024 | openssl rsa -pubout -outform DER | od -An -v -tx1 >" + Quoted(keyFile));
    EXPECT_EQ(EncryptReportFile(archive).error, "");
}
