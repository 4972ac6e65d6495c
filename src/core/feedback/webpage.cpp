/*
 * Hands the address to the desktop, and shows it in a message if no program takes it.
 */
#include "core/feedback/webpage.h"

#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"
#include "platform/desktop/desktop.h"

void openWebPage(const QString &address)
{
    // Captures a copy of the address, so the callback doesn't depend on the caller's string.
    const auto tell = [address] { displayMessageAndInformation(Text::NoProgramForAddress(), address); };
    if (!platform::openWithDesktop(address, tell))
        tell();
}
