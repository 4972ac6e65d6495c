#include "app/hooks.h"

#include "app/appdelegate.h"
#include "browser/mainwindowcontroller.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/windowposition.h"
#include "controls/displays/transparentnotification.h"
#include "core/feedback/modalprogress.h"
#include "inspector/inspector.h"

void EndOfApplication::quit()
{
    m_program.terminate();
}

QString FolderDialog::chooseFolder(const QString &message, const QString &button, const QString &start)
{
    return askForFolder(nullptr, message, button, start);
}

bool LatestEdits::exist()
{
    return VXModalProgress::sharedProgress().isVisible() || VXInspector::hasUnwrittenEdits();
}

bool LatestEdits::write()
{
    if (VXModalProgress::sharedProgress().isVisible())
        return false;
    VXInspector::writeWhatStillWaits();
    return true;
}

void NotesOverItems::tell(const QString &text)
{
    constexpr double secondsToRead = 4;
    QWidget *window = ask<ItemWindows>()->frontmostWindow();
    const auto show = [=] {
        TavTransparentNotification::showTransparentNotification(text, window, secondsToRead);
    };
    if (window)
        openWhenPeopleAreHere(window, show);
}

QWidget *ProgramWindows::frontmostWindow()
{
    return m_program.frontmostWindow();
}

ItemList ProgramWindows::frontmostSelection()
{
    return m_program.frontmostSelection();
}

void ProgramWindows::runQuery(const findQueryRecord &query)
{
    m_program.mainWindow().showWindow();
    m_program.mainWindow().runQuery(query);
}

void ProgramWindows::showItem(const ItemRef &item)
{
    m_program.mainWindow().showWindow();
    m_program.mainWindow().displayItemAndShowParent(item);
}
