#include "daskel/base/Strings.h"

#include "platform/core/include/Sockets.h"

namespace {

using namespace texts;

constexpr StringRow kTexts[] = {
    {Blank, "    "},
    {IdlePrompt, " "}, // without one the status bar offers a help that this program hasn't
    {DataOk, "OK"},
    {Adjust, "ADJ"},
    {NoDataPane, "NODATA"},
    {ReceiverWasReset, "The Receiver Unit has had a fatal error and has been reset."},
    {ReceiverIsBroken, "The Receiver Unit has had 3 or more fatal errors.  Hardware or software failure is notable."},
    // Servers take a client whose version text holds "2.", "3." or "6." for another program.
    {BuildNumber, "445"},
    {Version, "7.1"},
    {BuildDate, "12/26/26"},
    {BuildWord, "Build"},
    {ProxyError, "Proxy Server Error"},

    // The states of the feed
    {1512, "Looking for Receiver"},
    {1513, "Receiver Memory Test"},
    {1514, "Loading Vesk"},
    {1515, "Connected"},
    {1516, "No Receiver Unit On-line"},
    {1517, "Error"},
    {1518, "Scanning Baud Rates"},
    {1519, "Data Suspended"},
    {1520, "Fine Tune"},
    {1521, "Cannot Find Receiver"},
    {1522, "Bad Download"},
    {1523, "Scanning Comm Ports"},
    {1524, "Disconnected"},
    {1525, "Reconnecting"},
    {1526, "Waiting After Download"},
    {1527, "Activating Vesk"},
    {1530, "Communication Interrupted"},
    {1531, "Auto Scan"},
    {UnknownStatus, "Unknown"},

    {TooManyLinks, "You have reached DDEML's maximum number of hot links. Please limit active hot links to 2000."},

    // The disk tasks
    {1651, "Erasing DB (ram)"},
    {1652, "Saving Flat DB"},
    {1655, "Saving Symbol DB"},
    {1656, "Loading Flat DB"},
    {1659, "Loading Symbols"},
    {1660, "Exiting Server"},
    {1662, "Inserting Symbols"},
    {1663, "Resetting Flat DB"},
    {1664, "Resetting Symbol DB"},
    {1681, "Deleting Headlines"},
    {1682, "Deleting News Alerts"},
    {1691, "Ending DDE"},
    {1692, "End of Midnight Job"},
    {1693, "Deleting Stock group"},
    {1694, "Deleting Future group"},
    {1695, "Deleting Index group"},
    {1696, "Deleting Money group"},
    {1697, "Deleting Mutual group"},
    {1698, "Deleting StockOption group"},
    {1699, "Deleting FutureOption group"},
    {1700, "Deleting CurrencyOption group"},
    {1701, "Deleting News group"},
    {1702, "Deleting Headline group"},
    {1703, "Deleting Gainer group"},
    {1704, "Performing close"},
    {1705, "Performing close flag"},
    {1706, "Saving Temp Flat DB"},
    {1707, "HasOptions Stock group"},
    {1708, "Deleting Spread group"},
    {1766, "Insert News Symbols"},
    {1767, "Saving Day Flat DB"},

    {EndOfData, "End of Data."},
    {Status, "Status. "},
    {InvalidSymbol, "Invalid Symbol."},
    {NoData, "No Data."},
    {WrongAccount,
     "Invalid Username or PSW.\nPlease remember you username is case sensitive ( ie. Trader is a different username than TRADER )."},
    {NoFurtherConnection, "The remote server is not authorized to have another connection"},
    {AlreadyConnected, "Username is already connected to the remote server"},
    {Upgrade, "Please upgrade version of Zentrik Data Manager"},
    {CannotConnect, "Local Zentrik Data Manager is unable to connect to Remote Zentrik Data Manager"},
    {CloseNotice, "Close This Dialog"},
    {NotAuthorizedKind, "Client not authorized for kind of symbol"},
    {NotAuthorizedSymbol, "Client not authorized for symbol."},
    {NotAuthorizedService, "Client not authorized for specific service."},
    {EndOfServerList, "End of ServerList"},
};
const StringTable s_table(kTexts);

// clang-format off
constexpr struct { int error; const char* text; } kSocketErrors[] = {
    {0, "Connection Normal"},
    {10014, "Bad address"},
    {kSocketInvalid, "Invalid argument"},
    {10024, "No descriptors"},
    {kSocketWouldBlock, "Socket would block"},
    {10036, "Socket Blocking in progress"},
    {kSocketNotSocket, "Socket not a socket"},
    {10039, "Address required"},
    {10047, "Not supported"},
    {kSocketInUse, "Address in use"},
    {kSocketNoAddress, "Socket Unavailable"},
    {kSocketNetDown, "Socket Network Down"},
    {kSocketNetUnreachable, "Unreachable"},
    {kSocketAborted, "Socket Connection was aborted"},
    {kSocketReset, "Socket Connection was reset"},
    {kSocketNoBuffers, "No buffers"},
    {kSocketConnected, "Socket already connected"},
    {kSocketNotConnected, "Socket not connected"},
    {kSocketShutdown, "Socket was shutdown"},
    {kSocketTimedOut, "Socket timeout"},
    {kSocketRefused, "Connection refused"},
    {kSocketNotReady, "Socket NotInitialized"},
};
// clang-format on

} // namespace

const char* GetSocketErrorText(int error) {
    for (const auto& row : kSocketErrors)
        if (row.error == error) return row.text;
    return "Unknown error";
}

std::string FormatVersionText(std::string_view prefix) {
    return std::string(prefix) + LoadString(Version) + '(' + LoadString(BuildWord) + LoadString(BuildNumber) + ')' + LoadString(BuildDate);
}
