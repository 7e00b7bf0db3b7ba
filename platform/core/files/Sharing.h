// What the openers of a file use and deny, told to one another, in this process and in others, by locks on four bytes far behind
// its end. A lock ends with its opener.
#pragma once

enum FileUse : unsigned { kReads = 1, kDeniesReading = 2, kDeniesWriting = 4, kWrites = 8 };

// Two who open a file at once would refuse each other; inside the gate they come one by one.
class FileGate {
public:
    explicit FileGate(int file);
    ~FileGate();
    FileGate(const FileGate&) = delete;
    FileGate& operator=(const FileGate&) = delete;
    bool IsIn() const { return m_in; }

private:
    int m_file;
    bool m_in;
};

bool ClaimFile(int file, unsigned uses); // inside the gate; false when somebody denies that or uses what it would deny
bool IsFileInUse(int file);              // inside the gate
void ReleaseFile(int file);              // before it is closed: a child that is being started may still hold a copy
