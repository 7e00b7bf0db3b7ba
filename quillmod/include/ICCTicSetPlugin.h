// What the tick plug-in of continuous contracts offers besides: hosts cast to it what FindTicSetPlugin answers for such a symbol.
#pragma once

class ICCTicSetPlugin {
public:
    // With the month letter first, and cut at the buffer's size; empty when the symbol stands for none.
    virtual void GetCurrentContract(const char* symbol, char* buffer, int size) = 0;

protected:
    ~ICCTicSetPlugin() = default;
};
