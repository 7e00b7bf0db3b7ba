// Quarters and years, put together from the data manager's months.
#pragma once
#include "client/operators/bars/OpBar2.h"

class OpQYBar : public OpBar2 {
public:
    using OpBar2::OpBar2;
    const char* GetClassName() const override { return "OpQYBar"; }
};
