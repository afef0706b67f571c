#pragma once
// Threads where an account may have none left. Who needs a new one then waits for ever (Qt's painting and scaling) or
// ends the program (loops over all cores), so these get theirs when the program starts.

#include <functional>
#include <stop_token>
#include <thread>

class QThreadPool;

/// Starts the threads that loops over all cores, Qt and slowReading() share; they stay until the program ends. Where
/// few can be had, all make do with fewer. False when there is none at all.
bool holdThreads();

/// For reading that may wait for a disk or a network: nothing that is painted waits behind it.
QThreadPool &slowReading();

/// For libraries that start threads of their own, and wait for ever or end the program without.
bool canStartThreads(int count);

using ThreadWork = std::function<void(std::stop_token)>;
/// The work on a thread of its own. Where there is none nothing is done, and the result cannot be joined.
std::jthread tryThread(const ThreadWork &work);
/// Where there is none it is done here, before this returns.
std::jthread startThread(const ThreadWork &work);
