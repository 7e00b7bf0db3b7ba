// The serial line to the broadcast receiver.
#pragma once
#include "platform/core/include/SerialPort.h"

struct CCommSetup {
    static constexpr int kFilePort = 1000, kNoPort = -1;

    void ParsePort(std::string_view text);
    std::string FormatPort() const;
    void ParseBaud(std::string_view text);

    int port = 0; // 0 is COM1
    int baud = 9600;
    int parity = 0, dataBits = 0; // codes: none and eight
    bool flowControl = false;
    int openedPort = kNoPort;
};

class CComm {
public:
    bool OpenPort(CCommSetup& setup); // a port that was closed without being released is only set up again
    void ClosePort(bool release);
    bool IsOpen() const { return m_open; }

    // Both answer the bytes written; nothing is written when the output queue lacks the room.
    int WriteChar(char byte);
    int WriteLine(std::string_view text);
    int GetOutputRoom() const;

protected:
    CSerialPort m_port;

private:
    int Write(std::string_view bytes);

    bool m_open = false;
};
