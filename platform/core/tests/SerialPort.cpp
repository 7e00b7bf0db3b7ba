#include "platform/core/include/SerialPort.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <unistd.h>

namespace {

class SerialPort : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(unlockpt(m_device), 0);
        ASSERT_TRUE(WritePrivateProfileString("ports", "COM3", ptsname(m_device), "ports.ini"));
        ASSERT_TRUE(m_port.Open("COM3"));
        ASSERT_TRUE(m_port.Setup(38400, CSerialPort::NoParity, 8, false));
    }
    ~SerialPort() override { close(m_device); }

    int m_device = posix_openpt(O_RDWR | O_NOCTTY);
    CSerialPort m_port;
};

} // namespace

TEST_F(SerialPort, CarriesEveryByteAndTellsWhenTheLineIsGone) {
    std::string all, got;
    for (int byte = 0; byte < 256; ++byte) all += char(byte);
    char buffer[300];
    EXPECT_EQ(m_port.Read(buffer, sizeof buffer), 0);
    ASSERT_EQ(write(m_device, all.data(), all.size()), 256);
    PumpFor(5000, [&] {
        got.append(buffer, size_t(m_port.Read(buffer, sizeof buffer)));
        return got.size() >= all.size();
    });
    EXPECT_EQ(got, all);

    EXPECT_EQ(m_port.Write("a\r\n", 3), 3);
    EXPECT_EQ(std::string(buffer, size_t(read(m_device, buffer, sizeof buffer))), "a\r\n");

    close(std::exchange(m_device, -1));
    EXPECT_EQ(m_port.Read(buffer, sizeof buffer), -1);
}

TEST_F(SerialPort, APeerThatDoesNotReadFillsTheQueueAndNoMore) {
    const std::string line(1000, 'x');
    int rounds = 0;
    while (m_port.Write(line.data(), int(line.size())) > 0) ASSERT_LT(++rounds, 10000);
    EXPECT_GT(m_port.OutputQueued(), 0);
    EXPECT_LE(m_port.OutputQueued(), CSerialPort::kOutputQueue);
    m_port.Purge(false, true);
    EXPECT_EQ(m_port.OutputQueued(), 0);
}

TEST_F(SerialPort, Refusals) {
    EXPECT_FALSE(CSerialPort().Open("COM3")); // taken
    EXPECT_FALSE(CSerialPort().Open("COM4"));
    EXPECT_FALSE(m_port.Setup(38400, CSerialPort::NoParity, 4, false));
}
