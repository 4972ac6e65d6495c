/*
 * Draws barcode labels on a sheet of paper in memory, reads them back with ZXing and checks that
 * no ink is outside the label. The second test prints through the real window and its print dialog
 * into PDF files, one of which can't be written. Positions on the sheet are in points, 72 per
 * inch, and are scaled to the pixels of the printer's resolution.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "core/barcodes/barcode.h"
#include "export/windows/barcodewindow.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"

#define ZX_USE_UTF8
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <ZXing/ReadBarcode.h>
#include <gtest/gtest.h>

static QString readBarcode(const QImage &picture)
{
    // The view only points into the gray picture, which therefore has to live until the barcode is
    // read. Qt pads the lines of a picture to multiples of four bytes, so the reader needs
    // bytesPerLine() besides the width.
    const QImage gray = picture.convertToFormat(QImage::Format_Grayscale8);
    const ZXing::ImageView view(
        gray.constBits(), gray.width(), gray.height(), ZXing::ImageFormat::Lum, int(gray.bytesPerLine()));
    const auto hints = ZXing::DecodeHints().setFormats(ZXing::BarcodeFormat::PDF417).setTryRotate(false);
    return QString::fromStdString(ZXing::ReadBarcode(view, hints).text());
}

// The page as a printer with this resolution would print it.
static QImage printed(const BarcodeLabel &label, int row, int column, int resolution)
{
    // A4 has 595 x 842 points. With 300 dots per inch, the scale is 4.1667 and the paper gets 2479
    // x 3508 pixels.
    const double scale = resolution / 72.0;
    QImage paper(int(595 * scale), int(842 * scale), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter painter(&paper);
    painter.scale(scale, scale);
    label.draw(painter, LabelSheet::labelAt(row, column));
    return paper;
}

static QRectF inkOn(const QImage &paper)
{
    QRect ink;
    for (int y = 0; y < paper.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(paper.constScanLine(y));
        const auto isInk = [](QRgb color) { return color != 0xFFFFFFFF; };
        const auto first = std::find_if(line, line + paper.width(), isInk);
        if (first == line + paper.width())
            continue;
        int right = paper.width() - 1;
        // This needs no check for the left edge, because the line has ink at least at `first`.
        while (!isInk(line[right]))
            --right;
        ink |= QRect(QPoint(int(first - line), y), QPoint(right, y));
    }
    return ink;
}

TEST(BarcodeLabels, AreReadOnTheFirstAndTheLastLabel)
{
    constexpr int resolution = 300;
    constexpr double scale = resolution / 72.0;
    for (const QString &name : {QString("Müll & Söhne"), QString("写真")}) {
        const BarcodeLabel label = {pdf417Barcode(name), name, "1,234.5 GB"};
        // Rows and columns count from 0, so the last label is the 54th: 27 rows with 2 columns.
        for (const auto &[row, column] : {std::pair(0, 0), std::pair(26, 1)}) {
            const QImage paper = printed(label, row, column, resolution);
            EXPECT_EQ(readBarcode(paper), name);
            const QRectF place = LabelSheet::labelAt(row, column);
            const QRectF ink = inkOn(paper);
            EXPECT_TRUE(QRectF(place.topLeft() * scale, place.size() * scale).contains(ink))
                << ink.top() / scale;
        }
    }
    // PDF417 can't hold that many characters, and the result is null rather than a barcode with a
    // shortened name.
    EXPECT_TRUE(pdf417Barcode(QString(5000, 'x')).isNull());
}

TEST(BarcodeLabels, GiveAPrintedFileAValidNameAndReportFailures)
{
    const SampleLibrary library;
    VXBarcoderGUI window;
    window.showGUIForCatalog(*library.add("AC/DC", {{"a"}}));
    QString name; // the dialog makes the file name from it
    QStringList messages;
    const Installed<AlertAnswers> people{[&](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    }};
    // The first folder doesn't exist, so only the first round may add a message. The second one
    // shows that the window still prints after a failure.
    for (const char *file : {"missing/label.pdf", "label.pdf"}) {
        inNextDialog([&](QWidget &dialog) {
            auto &print = dynamic_cast<QPrintDialog &>(dialog);
            name = print.printer()->docName();
            // With a file name, QPrinter writes a PDF and needs no real printer.
            print.printer()->setOutputFileName(library.path(file));
            print.done(QDialog::Accepted);
        });
        control(window, "Print...").click();
        EXPECT_EQ(name, "AC:DC Barcode");
    }
    EXPECT_EQ(messages, QStringList("Could not print the label.\n\nAC/DC"));
    EXPECT_TRUE(QFile::exists(library.path("label.pdf")));
}
