#include "client/web/HttpsErrors.h"

#include <algorithm>

namespace HttpsLib {
namespace {

constexpr int kNoCode = -1;
constexpr int kFirstMultiError = 85;

struct ErrorRow {
    int curlCode; // of a transfer
    const char* text;
};

// A row's place is its number.
constexpr ErrorRow kErrors[] = {
    {0, "No Error"},
    {kNoCode, "Failed to initialize CURL handle"},
    {kNoCode, "Invalid request type"},
    {4, "A requested feature, protocol or option was not found built-in in this libcurl due to a build-time decision."},
    {48, "An unknown option was passed in to libcurl"},
    {41, "A required function in the library was not found"},
    {43, "A libcurl function was given a bad argument"},
    {1, "Unsupported protocol"},
    {2, "Failed initialization"},
    {3, "URL using bad/illegal format or missing URL"},
    {5, "Couldn't resolve proxy name"},
    {6, "Couldn't resolve host name"},
    {7, "Couldn't connect to server"},
    {9, "Access denied to remote resource"},
    {16, "Error in the HTTP2 framing layer"},
    {18, "Transferred a partial file"},
    {21, "Quote command returned error"},
    {22, "HTTP response code said error"},
    {23, "Failed writing received data to disk/application"},
    {25, "Upload failed (at start/before it took off)"},
    {26, "Failed to open/read local data from file/application"},
    {27, "Out of memory"},
    {28, "Timeout was reached"},
    {33, "Requested range was not delivered by the server"},
    {34, "Internal problem setting up the POST"},
    {36, "Couldn't resume download"},
    {37, "Couldn't read a file:// file"},
    {42, "Operation was aborted by an application callback"},
    {45, "Failed binding local connection end"},
    {47, "Number of redirects hit maximum amount"},
    {49, "Malformed telnet option"},
    {52, "Server returned nothing (no headers, no data)"},
    {55, "Failed sending data to the peer"},
    {56, "Failure when receiving data from the peer"},
    {61, "Unrecognized or bad HTTP Content or Transfer-Encoding"},
    {63, "Maximum file size exceeded"},
    {65, "Send failed since rewinding of the data stream failed"},
    {67, "Login denied"},
    {70, "Disk full or allocation exceeded"},
    {73, "Remote file already exists"},
    {75, "Conversion failed"},
    {76, "Caller must register CURLOPT_CONV_ callback options"},
    {78, "Remote file not found"},
    {79, "Error in the SSH layer"},
    {81, "Socket not ready for send/recv"},
    {88, "Chunk callback failed"},
    {89, "The max connection limit is reached"},
    {85, "RTSP: CSeq mismatch or invalid CSeq"},
    {86, "RTSP: Session error"},
    {8, "FTP: weird server reply"},
    {10, "FTP: The server failed to connect to data port"},
    {11, "FTP: unknown PASS reply"},
    {12, "FTP: Accepting server connect has timed out"},
    {13, "FTP: unknown PASV reply"},
    {14, "FTP: unknown 227 response format"},
    {15, "FTP: can't figure out the host in the PASV response"},
    {17, "FTP: couldn't set file type"},
    {19, "FTP: couldn't retrieve (RETR failed) the specified file"},
    {30, "FTP: command PORT failed"},
    {31, "FTP: command REST failed"},
    {84, "FTP: The server did not accept the PRET command."},
    {87, "FTP: Unable to parse FTP file list"},
    {64, "FTP: Requested SSL level failed"},
    {68, "TFTP: File Not Found"},
    {69, "TFTP: Access Violation"},
    {71, "TFTP: Illegal operation"},
    {72, "TFTP: Unknown transfer ID"},
    {74, "TFTP: No such user"},
    {35, "SSL: Connect error"},
    {53, "SSL: SSL crypto engine not found"},
    {54, "SSL: Can't set SSL crypto engine as default"},
    {58, "SSL: Problem with the local SSL certificate"},
    {59, "SSL: Couldn't use specified SSL cipher"},
    {60, "SSL: Peer certificate cannot be authenticated with given CA certificates"},
    {51, "SSL: SSL peer certificate or SSH remote key was not OK"},
    {66, "SSL: Failed to initialise SSL crypto engine"},
    {77, "SSL: Problem with the SSL CA cert (path? access rights?)"},
    {82, "SSL: Failed to load CRL file (path? access rights? format?)"},
    {83, "SSL: Issuer check against peer certificate failed"},
    {80, "SSL: Failed to shut down the SSL connection"},
    {90, "SSL: SSL public key does not match pinned public key"},
    {91, "SSL: SSL server certificate status verification FAILED"},
    {38, "LDAP: Cannot bind"},
    {39, "LDAP: Search failed"},
    {62, "LDAP: Invalid URL"},
    {kNoCode, "Multi: The passed-in handle is not a valid CURLM handle"},
    {kNoCode, "Multi: An easy handle was not good/valid"},
    {kNoCode, "Multi: Out of memory. If you ever get this, you're in deep sh*t"},
    {kNoCode, "Multi: This is a libcurl bug"},
    {kNoCode, "Multi: Invalid socket argument"},
    {kNoCode, "Multi: Unknown option"},
    {kNoCode, "Multi: The easy handle is already added to a multi handle"},
};
static_assert(std::size(kErrors) == kUnknownCode);

} // namespace

std::string errorText(int number) {
    return number >= 0 && number < kUnknownCode ? kErrors[number].text : "Unknown code: " + std::to_string(number);
}

int fromCurlCode(int code) { return code < 0 ? kUnknownCode : int(std::ranges::find(kErrors, code, &ErrorRow::curlCode) - kErrors); }

int fromMultiCode(int code) {
    if (code == 0) return kNoError;
    return code > 0 && code <= kUnknownCode - kFirstMultiError ? kFirstMultiError + code - 1 : kUnknownCode;
}

} // namespace HttpsLib
