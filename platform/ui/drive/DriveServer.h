// Lets `suite drive` work a program from outside, when the variable RAVOLT_DRIVE allows it.
#pragma once

void StartDriveServer();
