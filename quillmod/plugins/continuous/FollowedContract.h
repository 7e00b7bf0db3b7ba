// A forwarding quote or set that stands on one contract at a time.
#pragma once
#include "quillmod/plugins/Route.h"

#include <string>

template <class Forwarding> class FollowedContract : public Forwarding {
public:
    using Forwarding::Forwarding;

protected:
    const std::string& GetContract() const { return m_contract; } // empty before the first one

    // Leaves the old contract and takes the new one; false when that cannot be had.
    bool Follow(const std::string& contract, Route route = Route::Manager) {
        this->ReleaseInner();
        m_contract = contract;
        return this->SubscribeInner(contract, route);
    }

private:
    std::string m_contract;
};
