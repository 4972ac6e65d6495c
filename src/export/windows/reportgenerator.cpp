/*
 * Collects the comments of a folder or catalog in a job and then shows them as plain text in a
 * window with a button for copying. The window is made for the first report that succeeds, and
 * later reports replace its contents.
 */
#include "export/windows/reportgenerator.h"

#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/windowposition.h"
#include "core/feedback/job.h"
#include "export/lists/commentsreport.h"
#include "export/windows/lists.texts.h"

#include <QApplication>
#include <QBoxLayout>
#include <QClipboard>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

TavReportGenerator::TavReportGenerator()
    : ToolWindow({"commentsReportFrame"})
    , m_label(new QLabel)
    , m_result(new QPlainTextEdit)
{
    setWindowTitle(Text::CommentsReport());
    // Names of folders may contain characters such as < or &, which a label could otherwise take
    // for markup.
    m_label->setTextFormat(Qt::PlainText);
    m_label->setWordWrap(true);
    m_result->setReadOnly(true);
    m_result->setAccessibleName(Text::CommentsReport());
    auto *copy = new QPushButton(Text::CopyComments());
    connect(copy, &QPushButton::clicked, this,
        [this] { QApplication::clipboard()->setText(m_result->toPlainText()); });

    QVBoxLayout *column = windowColumn(this);
    column->addWidget(m_label);
    column->addWidget(m_result, 1);
    column->addWidget(copy, 0, Qt::AlignRight);
    resize(70 * fontMetrics().horizontalAdvance('0'), 24 * fontMetrics().height());
}

void TavReportGenerator::show(const VextalItem &folder, const QString &comments)
{
    m_label->setText(
        folder.isCatalog() ? Text::CommentsInCatalog(folder.name()) : Text::CommentsInFolder(folder.name()));
    m_result->setPlainText(comments);
    // Both texts are set before this, so the window is complete when it opens.
    openWhenPeopleAreHere(this, [this] { showGUI(); });
}

void TavReportGenerator::reportCommentsForItemsInFolder(const VextalItem &folder)
{
    QString comments;
    // Fills the local string by reference, so the job must have ended before the string is used
    // below.
    const auto collect = [&](Progress &) {
        comments = uniqueCommentsOfItemsInFolder(folder);
        return int(Result::Ok);
    };
    // Anything but zero ends the report here and leaves an open window with its earlier text.
    if (runJob({Text::CommentsReport(), {}, 0, {}}, collect))
        return;
    // Has no parent and is never deleted, so it stays available for the next report.
    static TavReportGenerator *const window = new TavReportGenerator;
    window->show(folder, comments);
}
