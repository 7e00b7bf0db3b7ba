// Serial ports. "COM1" to "COM16" stand for the devices that ports.ini names in its section [ports]; a pseudo-terminal serves too.
#pragma once
#include "platform/core/include/Types.h"

#include <string>

class CSerialPort {
public:
    enum Parity { NoParity, EvenParity, OddParity, MarkParity };
    static constexpr int kOutputQueue = 5000;

    CSerialPort() = default;
    ~CSerialPort() { Close(); }
    CSerialPort(const CSerialPort&) = delete;
    CSerialPort& operator=(const CSerialPort&) = delete;

    bool Open(const std::string& name); // for this object alone
    bool Setup(int baud, Parity parity, int bits, bool xonOut);
    void Close();
    bool IsOpen() const { return m_file >= 0; }

    // Neither waits. What the device doesn't take at once stays in the output queue, and goes out with a later call of either.
    int Read(void* buffer, int size);      // 0 when nothing has come, -1 when the line is gone
    int Write(const void* data, int size); // the bytes that found room
    int OutputQueued() const { return int(m_output.size()); }
    void SendImmediate(char byte); // ahead of the queue
    void Purge(bool input, bool output);
    void ActAsIfXon();

private:
    void Flush();

    int m_file = -1;
    std::string m_output;
};
