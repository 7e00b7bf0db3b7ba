// Prints a picture of the whole frame under a line with the workspace's name and the time.
#pragma once

class CMainFrame;

void PrintWorkspace(CMainFrame& frame);
