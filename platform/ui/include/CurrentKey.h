// A key may reach one window while its user means another.
#pragma once

class CWnd;

// The desktop window around this one gets the key that is being handled, and those behind it.
void HandCurrentKeyTo(CWnd& window);
