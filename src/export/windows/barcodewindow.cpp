/*
 * Turns a catalog's name into a PDF417 barcode, which people can print on one label of an A4 sheet
 * or save as a JPEG. One shared window serves successive catalogs: showGUIForCatalog() fills
 * m_label, and the preview, printAction() and saveAction() work from that. The two actions don't
 * check the barcode themselves, so the buttons must stay disabled while it is null. The table
 * mirrors the sheet's grid, so its current cell gives the row and column for LabelSheet::labelAt()
 * without conversion.
 */
#include "export/windows/barcodewindow.h"

#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/printing.h"
#include "controls/dialogs/savedialog.h"
#include "controls/look/itemicons.h"
#include "core/barcodes/barcode.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/formats/jpegdata.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "export/windows/barcodes.texts.h"
#include "export/windows/windows.texts.h"

#include <QBoxLayout>
#include <QDir>
#include <QHeaderView>
#include <QLabel>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QPushButton>
#include <QTableWidget>

VXBarcoderGUI &VXBarcoderGUI::singleton()
{
    // Only the pointer is static, so no destructor runs for the window at exit, when the
    // application object may be gone already.
    static auto *const shared = new VXBarcoderGUI;
    return *shared;
}

VXBarcoderGUI::VXBarcoderGUI()
    : ToolWindow({"barcodeFrame"})
    , m_icon(new QLabel)
    , m_name(new QLabel)
    , m_barcode(new QLabel)
    , m_places(new QTableWidget(LabelSheet::rows, LabelSheet::columns))
    , m_print(new QPushButton(Text::PrintBarcode()))
    , m_save(new QPushButton(Text::SaveBarcodeAs()))
{
    setWindowTitle(Text::BarcodeLabel());
    // With Qt's automatic detection, a name such as "<b>2020</b>" would appear in bold and without
    // its tags.
    m_name->setTextFormat(Qt::PlainText);
    m_name->setWordWrap(true);
    QFont bold = m_name->font();
    bold.setBold(true);
    m_name->setFont(bold);
    m_barcode->setAccessibleName(Text::BarcodeLabel());
    m_barcode->setAlignment(Qt::AlignCenter);
    // Wrapping matters for the message that takes the place of the picture when there is no
    // barcode.
    m_barcode->setWordWrap(true);
    connect(m_print, &QPushButton::clicked, this, &VXBarcoderGUI::printAction);
    connect(m_save, &QPushButton::clicked, this, &VXBarcoderGUI::saveAction);

    constexpr int barcodeWidth = 400;
    auto *heading = new QHBoxLayout;
    heading->setSpacing(16);
    heading->addWidget(m_icon);
    heading->addWidget(m_name, 1);
    auto *buttons = new QHBoxLayout;
    buttons->addStretch(1);
    buttons->addWidget(m_save);
    buttons->addWidget(m_print);
    auto *left = new QVBoxLayout;
    left->setSpacing(betweenControls);
    left->addLayout(heading);
    left->addWidget(m_barcode, 1);
    left->addLayout(buttons);
    m_barcode->setMinimumWidth(barcodeWidth);

    // Installing this layout makes the window the parent of the widgets in the nested layouts, so
    // it deletes them with itself.
    auto *line = new QHBoxLayout(this);
    line->setContentsMargins(windowMargins);
    line->setSpacing(betweenColumns);
    line->addLayout(left, 1);
    line->addWidget(labelSelector());
}

// A table that looks like the sheet, where people choose a label.
QWidget *VXBarcoderGUI::labelSelector()
{
    constexpr int labelWidth = 90, labelHeight = 17;
    m_places->setAccessibleName(Text::LabelOnSheet());
    QFont numbers = m_places->font();
    // Limits the digits to 13 pixels so that they fit into a row of 17; a smaller font keeps its
    // size.
    numbers.setPixelSize(std::min(m_places->fontInfo().pixelSize(), labelHeight - 4));
    m_places->setFont(numbers);
    m_places->horizontalHeader()->hide();
    m_places->verticalHeader()->hide();
    m_places->horizontalHeader()->setDefaultSectionSize(labelWidth);
    // A style's own minimum can be taller than 17 pixels. Taller rows wouldn't fit into the fixed
    // size below, and there is no scroll bar to reach them.
    m_places->verticalHeader()->setMinimumSectionSize(labelHeight);
    m_places->verticalHeader()->setDefaultSectionSize(labelHeight);
    m_places->setSelectionMode(QTableWidget::SingleSelection);
    m_places->setEditTriggers(QTableWidget::NoEditTriggers);
    // Tab moves on to the next control instead of walking through 54 cells.
    m_places->setTabKeyNavigation(false);
    m_places->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_places->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    const int frame = 2 * m_places->frameWidth();
    // Exactly large enough for the grid: 2 * 90 = 180 by 27 * 17 = 459 pixels, plus the frame on
    // both sides.
    m_places->setFixedSize(LabelSheet::columns * labelWidth + frame, LabelSheet::rows * labelHeight + frame);
    for (int row = 0; row < LabelSheet::rows; ++row) {
        for (int column = 0; column < LabelSheet::columns; ++column) {
            // Both labels in a row show the same number, counted from 1, while the code counts
            // rows from 0.
            auto *cell = new QTableWidgetItem(QString::number(row + 1));
            cell->setTextAlignment(Qt::AlignCenter);
            m_places->setItem(row, column, cell);
        }
    }

    auto *selector = new QWidget;
    auto *column = new QVBoxLayout(selector);
    column->setContentsMargins({});
    column->addWidget(new QLabel(Text::LabelOnSheet.withColon()));
    column->addWidget(m_places);
    column->addStretch(1);
    return selector;
}

void VXBarcoderGUI::showGUIForCatalog(const VextalItem &catalog)
{
    constexpr int iconSide = 64, enlarged = 2;
    const QString name = catalog.name();
    m_label = {pdf417Barcode(name), name, catalog.stringForType(StringType::Size)};
    m_icon->setPixmap(iconForItem(catalog).pixmap(iconSide));
    m_name->setText(name);
    // A null image means that there is no barcode for this name. QLabel drops its picture when it
    // gets a text, and the reverse, so nothing of the previous catalog stays visible.
    const bool isThere = !m_label.barcode.isNull();
    if (isThere)
        m_barcode->setPixmap(QPixmap::fromImage(m_label.barcode.scaled(m_label.barcode.size() * enlarged)));
    else
        m_barcode->setText(Text::NoBarcodeHoldsName());
    m_print->setEnabled(isThere);
    m_save->setEnabled(isThere);
    // Printing needs a current cell, as currentRow() is -1 without one. It also starts each
    // catalog at the first label.
    m_places->setCurrentCell(0, 0);
    showGUI();
}

void VXBarcoderGUI::printAction()
{
    constexpr double pointsInInch = 72;
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(feColonNameForString(Text::BarcodeOf(m_label.title))); // also suggested as a file name
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setFullPage(true); // so that positions are relative to the paper, not to its margins
    printer.setPageMargins({});
    if (QPrintDialog(&printer, this).exec() != QDialog::Accepted)
        return;
    const Result error = printWhole(printer, [&]() -> Result {
        QPainter painter;
        if (!painter.begin(&printer))
            return Result::Failed;
        // Lets draw() work in points. The resolution is read after the dialog because another
        // printer may have been chosen there: at 1200 dots per inch, one point becomes 1200 / 72,
        // or about 16.7, dots.
        painter.scale(printer.resolution() / pointsInInch, printer.resolution() / pointsInInch);
        m_label.draw(painter, LabelSheet::labelAt(m_places->currentRow(), m_places->currentColumn()));
        // Ending the painter can fail as well, so its result counts as part of printing.
        return painter.end() ? Result::Ok : Result::Failed;
    });
    if (error)
        ioErrorNameRef(Text::ToPrintLabel, error, m_label.title);
}

void VXBarcoderGUI::saveAction()
{
    constexpr int enlarged = 4;
    constexpr double bestQuality = 1; // keeps the edges of the barcode sharp
    const QString path = askWhereToSave(this,
        {.title = Text::SaveBarcode(),
            .folder = QDir::homePath(),
            .name = m_label.title + ".barcode",
            .suffix = "jpg",
            .kind = Text::JpegFiles()});
    if (path.isNull())
        return;
    // Enlarges the original image, not the preview. A whole factor without smoothing keeps the
    // bars in proportion: 200 by 60 pixels become 800 by 240.
    const QByteArray jpeg = jpegData(m_label.barcode.scaled(m_label.barcode.size() * enlarged), bestQuality);
    if (const Result error = feSaveFile(path, jpeg))
        ioErrorNameRef(Text::ToWriteExport, error, path);
}
