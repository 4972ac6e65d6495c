/*
 * Lets people edit the database's list of annotation names and saves each change at once. The
 * window remembers in m_shown what it last read from the database. That copy tells it on
 * activation whether the list has changed elsewhere, and when saving it allows merging the edits
 * of this window with those of others. After a failed save, the window goes back to the stored
 * list.
 */
#include "editing/panels/annotationlisteditor.h"

#include "catalog/database/database.h"
#include "catalog/items/annotationselector.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/metadatachange.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/displays/popovernotification.h"
#include "controls/settings/textlisteditor.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "editing/panels/panels.texts.h"

#include <QBoxLayout>
#include <QRegularExpression>

static QStringList namesNow()
{
    // Without an open database, the list is simply empty.
    VXCoreDatabase *database = VXCoreDatabase::instance();
    return database ? database->annoationsFieldNames() : QStringList();
}

VXAnnoationsListEditor::VXAnnoationsListEditor()
    : ToolWindow(keys)
    , m_names(new TextListEditor(Text::Annotations, Text::AnnotationNamesNote, Text::NewAnnotationName(),
          TextListEditor::Order::ByPeople))
{
    setWindowTitle(Text::AnnotationNamesTitle());
    QVBoxLayout *column = windowColumn(this);
    column->addWidget(m_names);
    resize(46 * fontMetrics().horizontalAdvance('0'), 24 * fontMetrics().height());

    // In files, "=" ends a name. In the database's list, "<" does.
    m_names->accepts = [this](const QString &name, const QStringList &others) {
        // Rejects "=", "<", line breaks, and white space at either end. Names that differ only in
        // case count as duplicates, so "place" is refused if "Place" exists.
        static const QRegularExpression unfit("[=<\\r\\n\\x{2028}\\x{2029}]|^\\s|\\s$");
        const bool isFit = !name.contains(unfit) && !others.contains(name, Qt::CaseInsensitive);
        if (!isFit)
            KVPopoverNotification::showMessage(Text::AnnotationNameRule(), m_names);
        return isFit;
    };
    m_names->changed = [this] { store(); };
}

// Someone else may have changed the list while another window was active.
void VXAnnoationsListEditor::changeEvent(QEvent *event)
{
    ToolWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && namesNow() != m_shown)
        reload();
}

void VXAnnoationsListEditor::showEvent(QShowEvent *)
{
    reload();
}

void VXAnnoationsListEditor::reload()
{
    m_shown = namesNow();
    m_names->setTexts(m_shown);
}

void VXAnnoationsListEditor::store()
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    QStringList names = m_names->texts();
    // Read again just before writing, to notice changes by others. If m_shown is A, B, this window
    // has A, C and the database now has A, B, D, then C is added and B is removed, which leaves A,
    // D and C.
    const QStringList before = namesNow();
    // Somebody else has changed the list, or its server didn't answer when this window last read it.
    if (before != m_shown)
        names = changedList(before,
            {.add = changedList(names, {.remove = m_shown}),
                .remove = changedList(m_shown, {.remove = names})});
    // A missing database is treated like a failed save: people get a message, and reload()
    // discards the edit.
    if (const Result error = database ? database->setAnnotationFieldNames(names) : Result(Result::NoPath)) {
        ioErrorNameRef(Text::ToSaveAnnotationNames, error, Text::AnnotationNamesTitle());
        return reload();
    }
    followAnnotationFields(before, names);
    // Must follow each successful save. Otherwise, the next activation would take this window's
    // own change for someone else's.
    m_shown = names;
    if (m_names->texts() != names)
        m_names->setTexts(names);
    Notifications::center().post(Notify::AnnotationFieldsChanged);
}
