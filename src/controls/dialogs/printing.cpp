/*
 * Prints views through one shared QPrinter, which keeps its page layout and output file from one
 * job to the next. printView() therefore resets what belongs to a single job before it shows the
 * dialog. The drawing goes through printWhole(), which lets a PDF file grow in a temporary folder,
 * and saveWhole() copies it to its destination once its end is there.
 */
#include "controls/dialogs/printing.h"

#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/dialogs/dialogs.texts.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/text/stringutils.h"

#include <QFileInfo>
#include <QPageSetupDialog>
#include <QPainter>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>

// Created when first needed, because asking the system for its printers takes time.
static QPrinter &printInfo()
{
    // The printer is never deleted, so its destructor can't run after the application object is
    // gone.
    static QPrinter *const printer = [] {
        constexpr double margin = 5;
        auto *made = new QPrinter(QPrinter::HighResolution);
        // The printer may not support these margins.
        made->setPageMargins({margin, margin, margin, margin}, QPageLayout::Point);
        return made;
    }();
    return *printer;
}

void printView(VextalViewControllerProtocol &view, const QString &jobTitle, QWidget *window)
{
    QPrinter &printer = printInfo();
    const QString name = feColonNameForString(jobTitle); // also used for the name of a PDF file
    printer.setDocName(name);
    // Keeps the folder of the last PDF file but not its name: after /photos/Old.pdf, a job named
    // Trip suggests /photos/Trip.pdf.
    if (const QString before = printer.outputFileName(); !before.isEmpty())
        printer.setOutputFileName(QFileInfo(before).path() + '/' + name + ".pdf");
    // Otherwise, pages chosen for the last job would also limit this one.
    printer.setPrintRange(QPrinter::AllPages);
    printer.setFromTo(0, 0);
    // Scripts can close the view while the dialog is open.
    const QPointer<QWidget> stillShown = view.actualView();
    if (QPrintDialog(&printer, window).exec() != QDialog::Accepted || !stillShown || !stillShown->isVisible())
        return;
    if (const Result error = printWhole(printer, [&] { return view.print(printer); }))
        ioErrorNameRef(Text::ToPrint, error, jobTitle);
}

void runPageLayout(QWidget *window)
{
    QPageSetupDialog(&printInfo(), window).exec();
}

static Result saveWhole(const QString &printed, const QString &path)
{
    constexpr quint64 tail = 32;
    int source = -1;
    if (const Result error = feOpenExistingFilePath(printed, &source, false))
        return error;
    const quint64 size = feGetEOF(source);
    QByteArray end(tail, '\0');
    // Reads from offset 968 if the size is 1000. For a file shorter than the tail, the offset is
    // 0; a plain subtraction would wrap around, as the size is unsigned.
    Result error = feReadFromFile(source, size - std::min(size, tail), tail, end.data());
    // A complete PDF file has this marker at its end. If it's missing, the writing broke off,
    // which is reported as a full disk.
    if (!error && !end.contains("%%EOF"))
        error = Result::DiskFull;
    if (!error) {
        error = feSaveFile(
            path, [source, size](int target) { return int(feCopyFileData(source, 0, size, target, 0)); });
    }
    feCloseFile(source);
    return error;
}

Result printWhole(QPrinter &printer, const std::function<Result()> &draw)
{
    const QString path = printer.outputFileName();
    if (path.isEmpty())
        return draw();
    // Must live until saveWhole() has returned, because the printed file is in it.
    const TemporaryFolder folder;
    if (folder.path().isNull())
        return Result::NoStorage;
    const QString printed = folder.path() + "/printed.pdf";
    printer.setOutputFileName(printed);
    const Result error = draw();
    // Restored even if drawing failed, since the printer outlives the temporary folder and
    // printView() takes the next folder from this name.
    printer.setOutputFileName(path);
    return error ? error : saveWhole(printed, path);
}

bool beginPrinting(QPainter &painter, QPrinter &printer)
{
    if (!painter.begin(&printer))
        return false;
    const QPen pen = painter.pen();
    const QBrush brush = painter.brush();
    painter.setPen(Qt::white); // the engine only gets a pen that differs from the last one
    painter.setBrush(Qt::white);
    painter.setPen(pen);
    painter.setBrush(brush);
    return true;
}
