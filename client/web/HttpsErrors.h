// The error numbers of HttpsLib with their texts, and which of libcurl's codes each stands for.
#pragma once
#include <string>

namespace HttpsLib {

// Those that somebody tells apart; the others go by their number.
enum ErrorNumber : int {
    kNoError = 0,
    kNoHandle = 1,
    kUnsupportedProtocol = 7,
    kProxyNotResolved = 10,
    kHostNotResolved = 11,
    kCannotConnect = 12,
    kAccessDenied = 13,
    kTimedOut = 22,
    kFileNotReadable = 26,
    kAborted = 27,
    kReceiveFailed = 33,
    kRemoteFileNotFound = 42,
    kFtpAcceptTimedOut = 52,
    kTlsConnectFailed = 68,
    kUnknownCode = 92
};

struct Result {
    int number = kNoError;
    std::string text;
};

std::string errorText(int number);
int fromCurlCode(int code);
int fromMultiCode(int code);

} // namespace HttpsLib
