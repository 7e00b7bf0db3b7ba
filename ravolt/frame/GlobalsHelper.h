// Brings the settings block to life at the start, and starts and stops the data-manager library. All on the GUI thread.
#pragma once
#include "ECommon/Globals.h"

#include <string>
#include <vector>

class CGlobalsHelper {
public:
    static constexpr char kHostName[] = "Ravolt"; // by which the data manager knows this program

    // Before the main frame: what the user chose in the pre-logon program. False: the user has cancelled.
    static bool InitGlobals(CGlobals& globals);
    // From the frame's constructor: paths of the tables, and the hand-over to the client library.
    static void Init();

    static void StartDataManager(const std::string& user, const std::string& password);
    static bool NeedsDataManagerProgram();                                           // to get quotes
    static void ChangeAccount(const std::string& user, const std::string& password); // of the running library
    static void StoreAccount(const std::string& user, const std::string& password);  // for the next start
    static void SaveEditableSettings();
    static void StopDataManager();
    static void SetQuillmodCacheSettings(int seconds, int megabytes);

    static std::string GetDataManagerStartPath(); // ends with a separator
    static HWND FindInstanceInFolder();           // another copy's frame, 0 without one
    static bool HasUntoldPrices();                // price files were refused where nobody sees a message
    static bool IsSilentLogon(); // "/silent-logon user", the password on standard input; stores the account at the first call

private:
    static void CreatePlaybackPlugins();
};

// The words of the command line without the options that are read here, and without the word behind each.
std::vector<std::string> WithoutOptions(const std::vector<std::string>& arguments);
std::string MistypedOption(const std::vector<std::string>& arguments); // what is wrong; "" when nothing is
std::string FindOptionFile(const std::string& name);                   // where the user stands, else in the program folder
