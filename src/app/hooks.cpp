#include "app/hooks.h"

#include "app/appdelegate.h"
#include "browser/mainwindowcontroller.h"
#include "core/base/runloop.h"

#include <QFileDialog>

void EndOfApplication::quit()
{
    RunLoop::after(0, &m_program, [&program = m_program] { program.terminate(); });
}

QString FolderDialog::chooseFolder(const QString &message, const QString &button)
{
    QFileDialog dialog(&m_program.mainWindow(), message);
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    dialog.setLabelText(QFileDialog::Accept, button);
    return dialog.exec() ? dialog.selectedFiles().value(0) : QString();
}
