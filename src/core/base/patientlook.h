#pragma once

#include <QObject>
#include <functional>

// For regular checks of files that may be on a server: a server that hangs would freeze the window for
// minutes. `look` runs on another thread. `then` gets its result on the main thread, once no dialog is open,
// and is not called if the context is gone by then.
void lookPatiently(QObject *context, std::function<bool()> look, std::function<void(bool)> then);
