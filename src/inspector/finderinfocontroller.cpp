/*
 * Shows one file at a time in an inspector of its own, with a footer for exporting photos. Files
 * come from callers, the file dialog or a drop, and all pass through showFinderInspectorForFile(),
 * which checks that the file exists before it changes anything in the window. The title and m_path
 * are set there and again whenever the inspector has displayed its items.
 */
#include "inspector/finderinfocontroller.h"

#include "catalog/entries/missingfiles.h"
#include "catalog/items/items.texts.h"
#include "controls/commands/itemcommands.h"
#include "controls/look/colorview.h"
#include "controls/settings/settingswindow.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/text/safetexts.h"
#include "inspector/inspector.h"
#include "inspector/inspector.texts.h"
#include "metadata/ondisk/finderitem.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDropEvent>
#include <QFileDialog>
#include <QMimeData>
#include <QPushButton>

// Only the first URL counts. The result is empty if there is none or if it isn't a local file.
static QString firstLocalFile(const QMimeData &data)
{
    return data.urls().value(0).toLocalFile();
}

// Null if the program has no photo export.
static const ItemCommand *photoExport()
{
    return itemCommandNamed("exportPhoto");
}

KVFinderInfoController::KVFinderInfoController()
    : ToolWindow({"finderInfoFrame"})
    , m_inspector(new VXInspector)
    , m_footer(new QWidget)
{
    m_inspector->displayed = [this] {
        if (const ItemRef file = m_inspector->shownItems().value(0))
            showNameOf(*file); // people may have renamed it
    };
    // The button uses photoExport() without a check. This relies on showFinderInspectorForFile(),
    // which hides the footer if the command is missing or doesn't apply to the file.
    QLayout *buttons = buttonLine({},
        {plainButton(Text::ExportThisPhoto(), [this] { photoExport()->run({m_inspector->shownItems()}); })});
    buttons->setContentsMargins(12, 8, 12, 8);
    auto *below = new QVBoxLayout(m_footer);
    below->setContentsMargins({});
    below->setSpacing(0);
    below->addWidget(KVColorView::horizontalLine());
    below->addLayout(buttons);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_inspector, 1);
    column->addWidget(m_footer);
    setAcceptDrops(true);
    setMinimumSize(260, 200);
    resize(380, 720);
}

// Created at the first call. Only the pointer is static, so no destructor runs for the window
// after the application object has gone.
KVFinderInfoController &KVFinderInfoController::sharedController()
{
    static auto *const shared = new KVFinderInfoController;
    return *shared;
}

void KVFinderInfoController::showFinderInspectorForFile(const QString &path)
{
    // Only a null path opens the dialog, which starts in the folder of the last file shown.
    // Cancelling leaves the window as it was.
    if (path.isNull()) {
        const QString chosen = QFileDialog::getOpenFileName(QApplication::activeWindow(),
            Text::ChooseFileToInspect(), m_path.isNull() ? QDir::homePath() : QFileInfo(m_path).path());
        if (!chosen.isEmpty())
            showFinderInspectorForFile(chosen);
        return;
    }
    if (!feFileExists(path))
        return ioErrorNameRef(Text::ToFindOriginal, whyNotFound(path), path);
    const ItemRef file = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
    showNameOf(*file);
    m_footer->setVisible(photoExport() && photoExport()->applies({{file}}));
    // newSelection() returns early for a single item that is already selected. Selecting nothing
    // first also discards the metadata read before, so the file is read again.
    m_inspector->newSelection({}); // the same file may have changed
    m_inspector->newSelection({file});
    showGUI();
}

void KVFinderInfoController::showNameOf(const VextalItem &file)
{
    m_path = file.realFinderPath();
    setWindowTitle(Text::InformationOnFile(shownName(file.name().isEmpty() ? m_path : file.name())));
}

void KVFinderInfoController::dragEnterEvent(QDragEnterEvent *event)
{
    // Without accept(), the window refuses the drag, for example one with only text or web
    // addresses.
    if (firstLocalFile(*event->mimeData()).isEmpty())
        return;
    event->setDropAction(Qt::CopyAction); // after a move, the other program would delete the file
    event->accept();
}

void KVFinderInfoController::dropEvent(QDropEvent *event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    if (const QString path = firstLocalFile(*event->mimeData()); !path.isEmpty())
        showFinderInspectorForFile(path);
}
