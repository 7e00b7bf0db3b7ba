#include "client/operators/MultiThreadedOperator.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

void MultiThreadedOperator::ProcessInput(TRecordSet* input, int32_t first, int32_t last) {
    ++m_calculating;
    {
        const MultiThreading::AutoLockRead read(input->getLock());
        const MultiThreading::AutoLockWrite write(&m_lock);
        CalculateFromInput(input, first, last);
    }
    decreaseCalcCount();
}

void MultiThreadedOperator::decreaseCalcCount() {
    const int left = --m_calculating;
    E_ASSERT(left >= 0 && "may not be less than zero");
}
