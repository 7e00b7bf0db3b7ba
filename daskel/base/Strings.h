// The numbers of the program's string table. Notices travel by number, and a disk task's code is the number of its text.
#pragma once
#include "platform/core/include/Services.h"

namespace texts {

enum Id : UINT {
    Blank = 4,
    DataOk = 5,
    Adjust = 6,
    NoDataPane = 7,
    ReceiverWasReset = 132,
    ReceiverIsBroken = 133,
    BuildNumber = 198,
    Version = 199,
    BuildDate = 200,
    BuildWord = 201,
    ProxyError = 203,
    UnknownStatus = 1532,
    TooManyLinks = 1603,
    EndOfData = 1900,
    Status = 1901,
    InvalidSymbol = 1902,
    NoData = 1903,
    IdlePrompt = 57345,
    WrongAccount = 58117,
    NoFurtherConnection = 58120,
    AlreadyConnected = 58122,
    Upgrade = 58124,
    CannotConnect = 58125,
    CloseNotice = 58137,
    NotAuthorizedKind = 58138,
    NotAuthorizedSymbol = 58153,
    NotAuthorizedService = 58154,
    EndOfServerList = 58166
};

} // namespace texts

const char* GetSocketErrorText(int error);
std::string FormatVersionText(std::string_view prefix);
