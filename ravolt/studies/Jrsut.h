// Keeps the module of the Jurik studies loaded while the main frame lives; their indicators would load and free it at every change of the
// symbol. Without the module the program runs all the same, and those studies stay empty.
#pragma once

class CJrsut {
public:
    CJrsut();
    ~CJrsut();
    CJrsut(const CJrsut&) = delete;
    CJrsut& operator=(const CJrsut&) = delete;

private:
    void* const m_module;
};
