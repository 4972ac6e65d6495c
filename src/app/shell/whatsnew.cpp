/*
 * Builds a window from a document and one button, and opens it at launch if the stored number is
 * lower than that of the current text. Opening goes through the command, as it does from the menu.
 */
#include "app/shell/whatsnew.h"

#include "app/shell/documentview.h"
#include "app/shell/shell.texts.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/dialogparts.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QShortcut>

VXWhatsNewWindowController::VXWhatsNewWindowController()
    : ToolWindow(keys)
{
    setWindowTitle(Text::WhatsNewTitle());
    auto *box = new QDialogButtonBox;
    QPushButton *goOn = addDialogButton(box, Text::Continue, QDialogButtonBox::AcceptRole);
    goOn->setDefault(true);
    connect(goOn, &QPushButton::clicked, this, &QWidget::close);
    // Return and the Enter key of the number pad are different keys, so each needs its own
    // shortcut.
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter})
        new QShortcut(key, this, [this] { close(); });
    letEscapeClose();

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(box);
    layOutDocumentWindow(this, Text::WhatsNewHeading(), Text::VersionNumber(TAVROLIND_VERSION),
        new DocumentView("WhatsNew"), buttons);
}

void VXWhatsNewWindowController::appDidLaunch()
{
    constexpr int versionOfText = 931; // increase this when the text changes
    static const Pref<int> lastShown{"WhatsNewLastUsedVersion"};
    // The number is stored only if the command ran, so a failed attempt is repeated at the next
    // start. With 930 stored, the window opens and 931 is saved; after that, 931 < 931 is false.
    if (lastShown.get() < versionOfText && Commands::run(command))
        lastShown.set(versionOfText);
}
