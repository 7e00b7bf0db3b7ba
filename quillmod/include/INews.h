// Headlines, their stories, and the lists that they are chosen from. All of it happens on the thread that reads the feeds.
#pragma once
#include "quillmod/include/ILock.h"

#include <cstdint>

class INewsHeadline : public ILock {
public:
    // The story's web address, for CreateNewsStory; "No Story" when it has none. Null until the address has come: the first call asks for
    // it, and OnHeadlineStory tells.
    virtual const char* GetStory() = 0;
    virtual void GetStoryId(uint16_t* first, uint32_t* second) const = 0;
    virtual const char* GetExtraText() const = 0;
    virtual const char* GetText() const = 0;
    virtual const char* GetServices() const = 0;
    virtual int32_t GetSortValue() const = 0; // newer ones have higher values
    virtual int GetSymbolCount() const = 0;
    virtual const char* GetSymbol(int index) const = 0;
    virtual const char* GetCategories() const = 0;
};

// One request, and the headlines that it keeps: newest first, each story once. It lasts until ReleaseNewsHeadlines.
class INews : public ILock {
public:
    virtual const char* GetSymbols() const = 0;
    virtual int GetCount() const = 0;
    virtual INewsHeadline* GetHeadline(int index) const = 0;

    bool Keeps(const INewsHeadline* headline) const {
        for (int i = 0, count = GetCount(); i < count; ++i)
            if (GetHeadline(i) == headline) return true;
        return false;
    }
};

// Each call may release the request.
class INewsListener {
public:
    // The feed has two forms of records. A headline of the newer one is told only to a real-time request, which does not keep it: a
    // headline for which Keeps answers false is the listener's to delete.
    virtual void OnHeadline(INews* news, INewsHeadline* headline) = 0;
    virtual void OnHeadlinesComplete(INews* news) = 0; // those of the past; live ones may follow
    virtual void OnHeadlineStory(INews* news, INewsHeadline* headline) = 0;

protected:
    ~INewsListener() = default;
};

// Freed by ReleaseNewsStory.
class INewsStory {
public:
    virtual void GetStoryId(uint16_t* first, uint32_t* second) const = 0;
    virtual const char* GetReference() const = 0; // its web address
    virtual const char* GetBody() const = 0;      // empty when it could not be fetched

protected:
    ~INewsStory() = default;
};

class INewsStoryListener {
public:
    virtual void OnStoryReady(INewsStory* story) = 0;

protected:
    ~INewsStoryListener() = default;
};

class INewsServices {
public:
    virtual int GetCount() const = 0;
    virtual const char* GetService(int index) const = 0; // "SN,Sample News"
    virtual const char* GetServiceCodes() const = 0;     // "SN,MW"

protected:
    ~INewsServices() = default;
};

class INewsCategories {
public:
    virtual int GetCount() = 0;
    virtual const char* GetCategory(int index) = 0; // first "ALL CATEGORIES", then like "Markets|Stocks|Earnings[EARN]"

protected:
    ~INewsCategories() = default;
};
