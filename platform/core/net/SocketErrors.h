#pragma once

int PlatformSocketError(int systemError); // errno -> the number that callers know
int FailWithErrno();                      // keeps it for GetLastSocketError; answers -1
