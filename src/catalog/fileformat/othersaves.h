#pragma once

#include <QString>
#include <functional>

// While another computer is saving a catalog, nobody else can read it. That usually takes a moment. But if
// the computer falls asleep or loses its network meanwhile, others can finish its save only after ten
// minutes.
//
// This calls `read` again as long as it returns Result::Busy. The main thread waits only for a moment, other
// threads for some seconds. If that was in vain, the next calls for this catalog don't wait again. Don't hold
// a lock that the main thread may need.
int readOnceSaved(const QString &catalog, const std::function<int()> &read);
