#include "controls/dialogs/savedialog.h"

#include "controls/dialogs/dialogs.texts.h"
#include "core/feedback/alerts.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/text/stringutils.h"

#include <QFileDialog>
#include <QMimeDatabase>

// "sheet v1.0" has no suffix. But people may save a list as "diary.csv", for example.
static bool hasSuffix(const QString &path, const QString &usual)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    return suffix == usual.toLower()
        || QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension).suffixes().contains(suffix);
}

// Don't use setDefaultSuffix(). Many desktops' dialogs look for an existing file before Qt adds the suffix.
QString askWhereToSave(QWidget *parent, const FileToSave &file)
{
    const QString ending = '.' + file.suffix;
    QFileDialog panel(parent, file.title, file.folder);
    panel.setAcceptMode(QFileDialog::AcceptSave);
    panel.setLabelText(QFileDialog::Accept, file.button);
    if (!file.kind.isEmpty())
        panel.setNameFilter(file.kind + " (*" + ending + ')');
    panel.selectFile(feColonNameForString(file.name) + ending);
    while (panel.exec() == QDialog::Accepted) {
        const QString typed = panel.selectedFiles().value(0);
        const QString path = feAcceptedPath(hasSuffix(typed, file.suffix) ? typed : typed + ending);
        if (path == typed || !feFileExists(path)
            || confirm(Text::ReplaceFileQuestion(QFileInfo(path).fileName()), {}, Text::Replace))
            return path;
        panel.selectFile(path);
    }
    return {};
}
