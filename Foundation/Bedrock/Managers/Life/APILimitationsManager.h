// Temporary limits of the add-in interface: one mask of the application's `APILimitations` for the process.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

enum class APILimitations : int {}; // the application's, each one bit

// Threads may read and replace the mask at the same time without a lock. Each test loads it once,
// so it sees the mask from before or after a replacement, not a mixture.
class APILimitation {
public:
    explicit APILimitation(int limitations = 0) : m_limitations(limitations) {}
    int getLimitations() const { return m_limitations; }
    // The whole mask is swapped in one atomic step, so bits missing from the new one are cleared:
    // with 5 in force, setting 1 returns 5 and lifts 4.
    int setLimitations(int limitations) { return m_limitations.exchange(limitations); }
    // One common bit is enough: with 5 in force, a mask of 6 is limited because of the bit 4.
    bool limited(int mask) const { return (m_limitations & mask) != 0; }
    bool limited(APILimitations limitation) const { return limited(int(limitation)); }

private:
    std::atomic<int> m_limitations;
};

class APILimitationsManager : public Published<APILimitationsManager, Manage> {
public:
    const char* getManagerName() const override { return "APILimitationsManager"; }

    int setTempLimitations(int mask) { return m_temporary.setLimitations(mask); } // returns the former mask
    int getTempLimitations() const { return m_temporary.getLimitations(); }
    int getAPILimitations() const { return getTempLimitations(); }
    bool isAPITempLimited(APILimitations limitation) const { return m_temporary.limited(limitation); }
    bool isAPILimited(APILimitations limitation) const { return isAPITempLimited(limitation); }

private:
    APILimitation m_temporary;
};

inline APILimitationsManager& manageAPIAppLimitation() { return APILimitationsManager::singleton(); }
