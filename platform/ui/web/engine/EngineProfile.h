// Starts the engine, and holds what all pages of the program share: cookies and cache, in memory only.
#pragma once

class QObject;
class QWebEngineProfile;

QWebEngineProfile& EngineProfile();
void EndBeforeEngine(QObject& view); // one that is still there when the program ends is deleted in time
