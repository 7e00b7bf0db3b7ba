#include "externals/frostel/report/Channels.h"
#include "externals/frostel/report/RegistryExport.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/OneRequestServer.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>

using namespace frostel;
using namespace testing;

TEST(RegistryExport, WritesEveryTypeAndNoPassword) {
    CRegKey key, inner;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\A") && inner.Create(kRegUser, "Software\\A\\Sub"));
    const uint8_t bytes[] = {1, 2, 255, 4, 0, 0, 0, 0};
    const char16_t wide[] = u"\u20AC\xE9!";
    for (const int result : {key.SetText("", "a\\\"b"), key.SetDword("n", 0x12345678), key.SetText("ProxyPassWord", "secret"),
                             inner.SetRaw("a", kRegType5, bytes, 4), inner.SetRaw("b", kRegQword, bytes, 8), inner.SetBinary("c", bytes, 3),
                             inner.SetRaw("d", kRegText, wide, sizeof wide)})
        ASSERT_EQ(result, kRegOk);
    const std::string file = TempFolder() + "registry.reg";
    EXPECT_FALSE(ExportRegistryKey(file, "HKCU"));
    EXPECT_TRUE(ExportRegistryKey(file, "hkcu\\software\\a"));
    EXPECT_FALSE(ExportRegistryKey(file, "HKU\\x"));
    EXPECT_EQ(FileText(file), "Windows Registry Editor Version 5.00\r\n\r\n[HKEY_CURRENT_USER\\software\\a]\r\n@=\"a\\\\\\\"b\"\r\n"
                              "\"n\"=dword:12345678\r\n[HKEY_CURRENT_USER\\software\\a\\Sub]\r\n\"a\"=dword:0102ff04\r\n"
                              "\"b\"=qword:0000000004ff0201\r\n\"c\"=hex(3):01,02,ff\r\n\"d\"=\"?\xE9!\"\r\n\r\n[HKEY_USERS\\x]\r\n");
}

TEST(Channels, FtpStoresTheArchiveAtARealServer) {
    const std::string archive = TempFolder() + "__a b.zip", root = TempFolder() + "ftp/";
    ASSERT_TRUE(WriteWholeFile(archive, "line\nbytes\r\n") && CreateFolders(root + "in/box"));
    CProcess server;
    ASSERT_TRUE(server.Start(
        {.commandLine = "/usr/bin/python3 -m pyftpdlib -i 127.0.0.1 -p 0 -n 192.0.2.1 -w -u me -P p@ss -d " + root, .output = true}));
    std::string said;
    const std::string lead = "server on 127.0.0.1:";
    EXPECT_TRUE(PumpFor(60000, [&] { return said.append(server.ReadAvailable()).find("pid=") != said.npos; })) << said;
    const std::string address = Format("127.0.0.1:%d", ParseInt(said.substr(said.find(lead) + lead.size())));
    EXPECT_EQ(FtpUpload({address, "me", "p@ss", "/in/box"}, archive), std::nullopt);
    EXPECT_EQ(FtpUpload({address, "me", "p@ss", ""}, archive), std::nullopt);
    EXPECT_THAT(FtpUpload({address, "me", "p@ss", "missing"}, archive), Optional(HasSubstr("directory")));
    server.Terminate();
    EXPECT_EQ(FileText(root + "in/box/__a b.zip"), "line\nbytes\r\n");
    EXPECT_TRUE(FileExists(root + "__a b.zip"));

    const OneRequestServer silent({}, OneRequestServer::kStaysOpen);
    EXPECT_THAT(FtpUpload({silent.Address()}, archive, 1), Optional(HasSubstr("time")));
}

TEST(Channels, MailHandsEveryTextOverAsOneArgument) {
    const std::string archive = TempFolder() + "__m.zip", mailer = ProgramFolder() + "xdg-email", told = TempFolder() + "told";
    const auto install = [&](const std::string& script) {
        EXPECT_TRUE(WriteWholeFile(mailer, "#!/bin/sh\n" + script));
        Shell("chmod +x " + Quoted(mailer));
    };
    ASSERT_TRUE(WriteWholeFile(archive, "zip"));
    install("printf '<%s>' \"$@\" >" + Quoted(told));
    EXPECT_EQ(SendReportMail("a@b,c@d,", "su\"bject", "$(x) \"\n\xE9", archive, "Report Archive.zip"), std::nullopt);
    const std::string copy = TempFolder() + "__m/Report Archive.zip";
    EXPECT_EQ(FileText(told), "<--utf8><--subject><su\"bject><--attach><" + copy + "><--body><$(x) \"\n\xC3\xA9><a@b><c@d>");
    EXPECT_EQ(FileText(copy), "zip");
    install("exit 4");
    EXPECT_NE(SendReportMail("a@b", "s", "t", archive, "r.zip"), std::nullopt);
}
