/*
 * Sends the answer from a detached thread through the main thread into a timer of the context.
 */
#include "core/base/patientlook.h"

#include "core/base/runloop.h"

#include <QPointer>
#include <thread>

void lookPatiently(QObject *context, std::function<bool()> look, std::function<void(bool)> then)
{
    std::thread([look = std::move(look), then = std::move(then), context = QPointer<QObject>(context)] {
        const bool answer = look();
        const auto tell = [=] {
            // The context may have been deleted during the look.
            if (context)
                RunLoop::after(0, context, [=] { then(answer); });
        };
        RunLoop::onMain(tell, false);
    }).detach();
}
