// A hand slips between pressing and letting go. Windows hear of a click where it began, unless the hand has pulled.
#pragma once

class QEvent;
class QObject;

bool IsSlip(QObject& receiver, QEvent& event); // such an event goes no further
