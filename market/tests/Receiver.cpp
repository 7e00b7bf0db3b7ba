#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SerialPort.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/RecordClient.h"

#include <gtest/gtest.h>

TEST(Receiver, SendsWhatItsCommandsAskFor) {
    const MarketProcess market(1331140000, 20, "--receiver");
    CSerialPort port;
    ASSERT_TRUE(port.Open("COM1"));
    RecordStream stream;
    std::map<std::string, int> counts;
    const auto after = [&](std::string_view commands, const std::function<bool()>& done) {
        EXPECT_EQ(port.Write(commands.data(), int(commands.size())), int(commands.size()));
        return PumpFor(20000, [&] {
            uint8_t bytes[4096];
            stream.Append({bytes, size_t(std::max(port.Read(bytes, sizeof bytes), 0))});
            for (auto block = stream.Next(); !block.empty(); block = stream.Next()) ++counts[RecordsOfBlock(block).at(0).name];
            return done();
        });
    };
    ASSERT_TRUE(after("/#X\r\n\x11/^IXYZ\r\n/^IIBM\r\n", [&] { return counts["XYZ"] > 3; }));
    ASSERT_TRUE(after("/XXYZ\r\n/#G\r\n", [&] { return counts["$NG1"] > 0; }));
    counts.clear();
    ASSERT_TRUE(after("", [&] { return counts["IBM"] > 10; }));
    EXPECT_EQ(counts["XYZ"], 0);
    EXPECT_EQ(stream.Dropped() + stream.Lost(), 0);
}
