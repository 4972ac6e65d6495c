#include "controls/dialogs/printing.h"

#include "controls/commands/viewcontrollerprotocol.h"
#include "core/text/stringutils.h"

#include <QPageSetupDialog>
#include <QPainter>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>

// Made when first needed: asking the system for its printers takes time.
static QPrinter &printInfo()
{
    static QPrinter *const printer = [] {
        constexpr double margin = 5;
        auto *made = new QPrinter(QPrinter::HighResolution);
        made->setPageMargins({margin, margin, margin, margin}, QPageLayout::Point); // unless it cannot
        return made;
    }();
    return *printer;
}

void printView(VextalViewControllerProtocol &view, const QString &jobTitle, QWidget *window)
{
    QPrinter &printer = printInfo();
    printer.setDocName(feColonNameForString(jobTitle)); // also that of a PDF file
    printer.setPrintRange(QPrinter::AllPages);
    printer.setFromTo(0, 0);
    const QPointer<QWidget> stillShown = view.actualView(); // scripts go on while the dialog is open
    if (QPrintDialog(&printer, window).exec() == QDialog::Accepted && stillShown && stillShown->isVisible())
        view.print(printer);
}

void runPageLayout(QWidget *window)
{
    QPageSetupDialog(&printInfo(), window).exec();
}

bool beginPrinting(QPainter &painter, QPrinter &printer)
{
    if (!painter.begin(&printer))
        return false;
    const QPen pen = painter.pen();
    const QBrush brush = painter.brush();
    painter.setPen(Qt::white); // only what differs reaches the engine
    painter.setBrush(Qt::white);
    painter.setPen(pen);
    painter.setBrush(brush);
    return true;
}
