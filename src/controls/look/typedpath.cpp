/*
 * Clears the selection in the file list of Qt's dialog as soon as the typed text contains a slash.
 */
#include "controls/look/typedpath.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QLineEdit>

void letTypedPathCount(const QFileDialog &dialog)
{
    const auto *name = dialog.findChild<QLineEdit *>("fileNameEdit");
    auto *files = dialog.findChild<QAbstractItemView *>("listView");
    if (!name || !files) // it's the desktop's dialog
        return;
    // With the list as context, the connection ends when the list is destroyed.
    QObject::connect(name, &QLineEdit::textChanged, files, [files](const QString &text) {
        if (text.contains('/'))
            files->clearSelection(); // the dialog then uses the text
    });
}
