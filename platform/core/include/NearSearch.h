#pragma once
#include <algorithm>
#include <cstddef>

// The first index that isn't before what is looked for, or `size`, where all that are before it come first. It costs by the distance
// from `guess`, not by the size: the newest bar of a long series is found as quickly as that of a short one.
template <class IsBefore> size_t FindNear(size_t guess, size_t size, IsBefore isBefore) {
    size_t first = std::min(guess, size), last = first; // the answer lies between them, as soon as both were looked at
    for (size_t step = 1; first > 0 && !isBefore(first - 1); step *= 2) {
        last = first - 1;
        first = last - std::min(last, step);
    }
    for (size_t step = 1; last < size && isBefore(last); step *= 2) {
        first = last + 1;
        last = first + std::min(size - first, step);
    }
    while (first < last) {
        const size_t middle = first + (last - first) / 2;
        if (isBefore(middle))
            first = middle + 1;
        else
            last = middle;
    }
    return first;
}
