/*
 * Runs the dialog in which people set up a contact sheet of photos and choose where to save it.
 * The controls write straight to the preferences. Observers of those preferences then refresh the
 * sheet, fit the preview and enable or disable the button that makes the sheet. No PDF is written
 * here: the dialog only leaves a path in m_file, and the caller makes the sheet once the dialog is
 * accepted.
 */
#include "export/windows/photosheetdialog.h"

#include "catalog/items/annotationselector.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/savedialog.h"
#include "controls/fields/colorwell.h"
#include "controls/settings/annotationmenu.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "core/text/common.texts.h"
#include "export/gallery/gallery.texts.h"
#include "export/gallery/webgallery.h"
#include "export/windows/sheetparts.h"
#include "export/windows/sheetprefs.h"
#include "export/windows/sheets.texts.h"

#include <QBoxLayout>
#include <QFontComboBox>
#include <QPageSetupDialog>
#include <QPrinter>
#include <QPushButton>
#include <QSpinBox>
#include <QStandardPaths>

KVPhotoContactSheet::KVPhotoContactSheet(const ItemList &items, const QString &title, QWidget *parent)
    : QDialog(parent)
    , m_title(title)
    , m_sheet(items, title)
    , m_previewContainer(new QWidget)
{
    constexpr QSize leastPreview(380, 520);
    setWindowTitle(Text::PhotoContactSheet());
    m_previewContainer->setMinimumSize(leastPreview);
    m_previewContainer->setAccessibleName(Text::SheetPreview());
    // The sheet still owns its view through a unique_ptr, although the container is now the view's
    // parent. This works because m_sheet is destroyed before the QDialog base deletes the
    // container; the view then removes itself from its parent and isn't deleted twice.
    m_sheet.view().setParent(m_previewContainer);

    auto *across = new QHBoxLayout;
    across->setSpacing(betweenColumns);
    across->addWidget(settings(), 0, Qt::AlignTop);
    across->addWidget(m_previewContainer, 1);
    auto *buttons = new QDialogButtonBox;
    // A button with the action role neither accepts nor rejects, so the dialog stays open while
    // people choose the paper.
    addDialogButton(buttons, Text::SheetPaper, QDialogButtonBox::ActionRole);
    m_make = buttons->addButton(Text::MakeContactSheet(), QDialogButtonBox::AcceptRole);
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &KVPhotoContactSheet::generateContactSheet);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // This signal comes for the other buttons too, so the role has to be checked. Accepting and
    // rejecting are handled by the two connections above.
    connect(buttons, &QDialogButtonBox::clicked, this, [=, this](QAbstractButton *button) {
        if (buttons->buttonRole(button) == QDialogButtonBox::ActionRole)
            pageSetup();
    });

    QVBoxLayout *column = windowColumn(this);
    column->addLayout(across, 1);
    column->addWidget(buttons);

    // These are the preferences that refresh the preview. A new setting that changes the sheet has
    // to be added here, or the preview won't follow it. The paper is included because the preview
    // takes its proportions from it.
    QList<AnyPref> shown = {Prefs::photoSheetColumns, Prefs::photoSheetColor, Prefs::photoSheetOrder,
        Prefs::photoSheetNames, Prefs::photoSheetRatings, Prefs::photoSheetGeotags,
        Prefs::photoSheetOnlyThumbnails, Prefs::photoSheetHeader, Prefs::photoSheetFooter,
        Prefs::photoSheetFooterFont, Prefs::photoSheetFooterSize, Prefs::photoSheetFooterSide,
        Prefs::photoSheetFooterColor, Prefs::photoSheetFooterHasGround, Prefs::photoSheetFooterGround,
        Prefs::photoSheetPaper};
    for (int row = 0; row < Prefs::photoSheetDetailRows; ++row)
        shown << Prefs::photoSheetDetail(row) << Prefs::photoSheetDetailLines(row);
    for (const AnyPref &pref : std::as_const(shown)) {
        // The order matters: the sheet reads the settings first, because the option to show only
        // items with a thumbnail can change the number of items that the last step asks for.
        pref.observe(this, [this] {
            m_sheet.applySettings();
            updatePreviewScaleAndSize();
            m_make->setEnabled(m_sheet.view().itemCount() > 0);
        });
    }
    // Covers the state in which the dialog opens; the observers take care of later changes.
    m_make->setEnabled(m_sheet.view().itemCount() > 0);
}

// Keeps the order of galleryOrders(), because the menu stores the index of the chosen title in
// photoSheetOrder.
static QStringList photoSheetOrders()
{
    QStringList titles;
    for (const ItemOrder &order : galleryOrders())
        titles << order.title();
    return titles;
}

// Builds the pane from controls tied to preferences, so nothing has to be collected from them when
// the dialog is accepted.
QWidget *KVPhotoContactSheet::settings()
{
    return settingsPane({{
        {Text::SheetPhotos,
            {
                SettingRow::number(Text::SheetColumns, Prefs::photoSheetColumns),
                SettingRow::titled(Text::SortedBy(), boundMenu(photoSheetOrders(), Prefs::photoSheetOrder)),
                SettingRow::checkBox(Text::SheetOnlyThumbnails, Prefs::photoSheetOnlyThumbnails),
                SettingRow::titled(Text::SheetBackground(), bound(new TavColorWell, Prefs::photoSheetColor)),
            }},
        {Text::SheetBelowPhotos,
            {
                {sideBySide({SettingRow::checkBox(Text::SheetNames, Prefs::photoSheetNames).lead,
                    SettingRow::checkBox(Text::SheetRatings, Prefs::photoSheetRatings).lead,
                    SettingRow::checkBox(Text::SheetGeotags, Prefs::photoSheetGeotags).lead})},
                {detailRows()},
            }},
        {Text::SheetHeaderAndFooter,
            {
                SettingRow::checkBox(Text::SheetHasHeader, Prefs::photoSheetHeader),
                SettingRow::text(Text::SheetFooter(), Prefs::photoSheetFooter),
                {footerSettings()},
            }},
    }});
}

// Makes one line per detail, with a menu for what to show and a field for its number of lines.
// Preferences count rows from 0 and the accessible names from 1, so row 0 is announced as detail
// 1.
QWidget *KVPhotoContactSheet::detailRows()
{
    auto *rows = new QWidget;
    auto *column = new QVBoxLayout(rows);
    column->setContentsMargins({});
    column->setSpacing(4);
    for (int row = 0; row < Prefs::photoSheetDetailRows; ++row) {
        auto *lines = bound(new QSpinBox, Prefs::photoSheetDetailLines(row));
        lines->setPrefix(Text::SheetLines() + ' ');
        lines->setAccessibleName(Text::SheetLinesOfDetail(row + 1));
        QComboBox *detail = annotationMenu(Prefs::photoSheetDetail(row));
        detail->setAccessibleName(Text::SheetDetail(row + 1));
        column->addWidget(sideBySide({detail, lines}));
    }
    return rows;
}

QWidget *KVPhotoContactSheet::footerSettings()
{
    // The font menu is connected by hand, because its preference holds the name of a family and
    // not an index. It is editable by default; turning that off limits the choice to the listed
    // families.
    auto *font = new QFontComboBox;
    font->setAccessibleName(Text::SheetFooterFont());
    font->setEditable(false);
    // While no family is stored, the menu keeps its own initial font, and that font isn't written
    // to the preference.
    if (const QString family = Prefs::photoSheetFooterFont.get(); !family.isEmpty())
        font->setCurrentFont(QFont(family));
    // This signal comes only when people choose an entry, so setting the current font above
    // doesn't store anything.
    connect(font, &QComboBox::textActivated, this,
        [](const QString &family) { Prefs::photoSheetFooterFont.set(family); });
    auto *size = bound(new QSpinBox, Prefs::photoSheetFooterSize);
    size->setAccessibleName(Text::SheetFooterSize());
    // The index in this menu is what sideOf() later turns into an alignment, so the titles must
    // stay in the same order as its table.
    QComboBox *side = boundMenu(sideTitles(), Prefs::photoSheetFooterSide);
    side->setAccessibleName(Text::SheetTextsAt());
    TavColorWell *color = bound(new TavColorWell, Prefs::photoSheetFooterColor);
    color->setAccessibleName(Text::SheetTextColor());
    TavColorWell *ground = bound(new TavColorWell, Prefs::photoSheetFooterGround);
    ground->setAccessibleName(Text::SheetFooterGround());
    return oneBelowAnother({sideBySide({font, size, color}),
        sideBySide({side,
            SettingRow::checkBox(Text::SheetFooterGround, Prefs::photoSheetFooterHasGround).lead, ground})});
}

// Fits the page into the available space and keeps its proportions.
void KVPhotoContactSheet::updatePreviewScaleAndSize()
{
    constexpr int inset = 3;
    const QRect room = m_previewContainer->rect().adjusted(inset, inset, -inset, -inset);
    // The paint rectangle is the paper without its margins, so the preview shows only the
    // printable part. For example, a container of 380 by 520 leaves 374 by 514 after the inset; a
    // printable area of 500 by 750 points is then limited by the height and becomes 342 by 514.
    QRect page({}, PhotoSheet::paper().paintRectPoints().size().scaled(room.size(), Qt::KeepAspectRatio));
    page.moveCenter(room.center());
    m_sheet.view().setGeometry(page);
}

void KVPhotoContactSheet::resizeEvent(QResizeEvent *event)
{
    QDialog::resizeEvent(event);
    // Lays out the children now, so that the container already has its new size when the page is
    // fitted into it.
    layout()->activate();
    updatePreviewScaleAndSize();
}

// The printer only carries the page layout into the system's dialog and back; nothing is printed
// with it. The layout is stored only if that dialog is accepted, so cancelling keeps the former
// paper.
void KVPhotoContactSheet::pageSetup()
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setPageLayout(PhotoSheet::paper());
    if (QPageSetupDialog(&printer, this).exec() == QDialog::Accepted)
        PhotoSheet::storePaper(printer.pageLayout());
}

// Accepts the dialog only with a path. If the path is null, the whole dialog is rejected, so
// file() is never null after acceptance.
void KVPhotoContactSheet::generateContactSheet()
{
    m_file = askWhereToSave(this,
        {.title = Text::PhotoContactSheet(),
            .folder = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation),
            .name = m_title,
            .suffix = "pdf",
            .kind = "PDF"});
    m_file.isNull() ? reject() : accept();
}
