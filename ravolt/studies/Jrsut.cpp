#include "ravolt/studies/Jrsut.h"

#include "outside/jurik/jurik.h"
#include "platform/core/include/Process.h"

CJrsut::CJrsut() : m_module(LoadModule(kJurikModule)) {}

CJrsut::~CJrsut() {
    if (m_module) FreeModule(m_module);
}
