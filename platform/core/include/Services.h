// Small services: texts by number, message boxes, sounds, the trace, protected data, zip archives.
#pragma once
#include "platform/core/include/File.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

// The texts of a program stand in one table, registered while the program is loaded.
struct StringRow {
    UINT id;
    const char* text;
};
class StringTable {
public:
    explicit StringTable(std::span<const StringRow> rows);
};
bool LoadString(UINT id, std::string& text);
std::string LoadString(UINT id); // "" when missing

// clang-format off
enum MessageBoxType : UINT {
    MB_OK = 0, MB_OKCANCEL = 1, MB_ABORTRETRYIGNORE = 2, MB_YESNOCANCEL = 3, MB_YESNO = 4, MB_RETRYCANCEL = 5, MB_ICONHAND = 0x10,
    MB_ICONQUESTION = 0x20, MB_ICONEXCLAMATION = 0x30, MB_ICONASTERISK = 0x40, MB_DEFBUTTON2 = 0x100, MB_DEFBUTTON3 = 0x200
};
// clang-format on
enum DialogAnswer { IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7 };

// From any thread; the GUI thread shows it. Without a screen the text goes to standard error and the default button is the answer.
int AfxMessageBox(const std::string& text, UINT type = MB_OK, const std::string& caption = "");
void TellUnsaved(const std::string& what, const std::string& path); // `what` begins the sentence: "The custom colors"
bool TellIfSettingUnsaved(bool saved);                              // once a run, since settings fail by the dozen; hands `saved` on
void MessageBeep(UINT type = MB_OK);
bool PlaySound(const std::string& fileOrName); // does not wait; skipped while the last one plays; false for an unknown name

struct DisplayDetails {
    int width = 0, height = 0, bitsPerPixel = 0;
    std::string name, adapter;
};
std::vector<DisplayDetails> Displays(); // from any thread; none without a screen

// What only the room with windows can do; it fills this in when it starts. All are called on the GUI thread.
struct ScreenServices {
    std::function<int(const std::string& text, UINT type, const std::string& caption)> messageBox;
    std::function<void(UINT type)> beep;
    std::function<std::vector<DisplayDetails>()> displays;
};
void SetScreenServices(ScreenServices services);

void OutputDebugString(const std::string& text); // to <home>/trace/<program>.log when RAVOLT_TRACE is set
bool IsTracing();

// Every library reports a failed check here; the crash monitor takes the hook over. Never stops the process by itself.
using CheckHook = void (*)(const char* file, int line, const char* function, const char* expression);
void ReportCheck(const char* file, int line, const char* function, const char* expression);
CheckHook SetCheckHook(CheckHook hook);
bool IsReadable(const void* pointer, size_t size); // asks the kernel, never faults

// Bytes bound to this user by a key file in the suite folder, recognisable by a marker.
std::vector<uint8_t> ProtectData(std::span<const uint8_t> data);
bool UnprotectData(std::span<const uint8_t> data, std::vector<uint8_t>& out);
uint32_t VolumeSerial();

class CZipWriter {
public:
    explicit CZipWriter(CFile& target) : m_target(target) {}
    [[nodiscard]] bool Add(const std::string& name, CFile& source);
    [[nodiscard]] bool Close(); // writes the directory; false when anything failed

private:
    struct Member {
        std::string name;
        uint32_t crc, packed, size, offset, time;
    };
    CFile& m_target;
    std::vector<Member> m_members;
    bool m_failed = false;
};
