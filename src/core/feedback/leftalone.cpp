/*
 * Collects skipped items over a whole undo step for one message, and reports undo steps that
 * failed.
 */
#include "core/feedback/leftalone.h"

#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"
#include "core/feedback/resulttext.h"
#include "core/text/countedtext.h"

#include <QCoreApplication>

void tellLeftAlone(qsizetype items)
{
    // The first call with items queues the message, and later ones just add to the count: 2, 0 and
    // 3 give one message about 5. Showing it sets the count back to 0 for the next step.
    static qsizetype count = 0;
    const bool isFirst = count == 0;
    count += items;
    if (!isFirst || count == 0)
        return;
    RunLoop::after(0, qApp, [] {
        constexpr CountedText message = {Text::OneItemStaysAsItIs, Text::ItemsStayAsTheyAre};
        displayMessageAndInformation(message(std::exchange(count, 0)), Text::ChangedSince());
    });
}

void tellAndKeepStep(TextID operation, Result error, const QString &name)
{
    if (mayWorkLater(error))
        UndoManager::singleton().keepStep();
    ioErrorNameRef(operation, error, name);
}
