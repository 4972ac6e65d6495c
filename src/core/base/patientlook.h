#pragma once

#include <QObject>
#include <functional>

// For regular looks at files that may lie on a server: one that hangs would freeze the window for minutes.
// `look` runs on another thread, and `then` gets its answer on the main thread, once no dialog is open. Ends
// with the context.
void lookPatiently(QObject *context, std::function<bool()> look, std::function<void(bool)> then);
