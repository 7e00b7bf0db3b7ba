// Snapshot sets that are asked for within its scope are made together afterwards, when a setting says so.
#pragma once

class DeferredSnapshotSetCreation {
public:
    DeferredSnapshotSetCreation();
    ~DeferredSnapshotSetCreation();
    DeferredSnapshotSetCreation(const DeferredSnapshotSetCreation&) = delete;
    DeferredSnapshotSetCreation& operator=(const DeferredSnapshotSetCreation&) = delete;
};
