/*
 * Builds the dialog that asks for a list's format, folder depth, dates and contents. The controls
 * write to the preferences as people use them, so accepting the dialog just means going on, and
 * nothing here restores the old values on cancelling. changeFormat() adapts the other controls to
 * the format; it runs at the end of the constructor and again whenever people choose a format. It
 * relies on m_columns, m_explanation and m_boxes, so these must exist before the first call.
 */
#include "export/windows/exportsettingscontroller.h"

#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/bindings.h"
#include "controls/widgets/elidedlabel.h"
#include "core/text/common.texts.h"
#include "export/lists/listdates.h"
#include "export/windows/lists.texts.h"
#include "export/windows/sheetparts.h"
#include "export/windows/windows.texts.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

namespace {
// Indexed by ListFormat, and also the order of the menu, whose index is cast back to ListFormat.
// Canister must stay last: it is removed from the menu for members, and formats after it would
// move up by one.
constexpr struct {
    TextID title;
    const char *icon;
} listFormats[] = {
    {Text::ListAsText, "FileText"},
    {Text::ListAsIndentedText, "FileText"},
    {Text::ListAsXml, "FileCode"},
    {Text::ListAsCanister, "Hedge.Canister"},
};

QComboBox *formatMenu(ListKind kind)
{
    auto *menu = new QComboBox;
    for (const auto &format : listFormats)
        menu->addItem(format.title());
    if (kind == ListKind::Members)
        menu->removeItem(int(ListFormat::Canister));
    // The saved format may be Canister, chosen earlier for catalogs, while a menu for members ends
    // before it. The selection has to cope with an index that isn't in the menu.
    safeSelectItemAtIndex(menu, int(Prefs::listFormat.get()));
    return menu;
}

// Shows the current time in each format.
QComboBox *dateMenu()
{
    QStringList forms;
    // Counting from 0 makes the place in the menu equal to the number of the form.
    for (int form = 0; form < listDateForms; ++form)
        forms << exportMakeDateTimeString(KVGetDateTime(), form);
    return boundMenu(forms, Prefs::listDateForm);
}

QComboBox *folderDepthMenu()
{
    auto *menu = new QComboBox;
    setupDepthPopup(menu, Prefs::listFolderDepth.get());
    // Qt sends activated when people choose a line, not when code selects one, so setting up the
    // menu doesn't write the preference.
    QObject::connect(menu, &QComboBox::activated, menu, [](int depth) { Prefs::listFolderDepth.set(depth); });
    return menu;
}

QFont boldFont(QFont font)
{
    font.setBold(true);
    return font;
}
}

PMRExportSettingsController::PMRExportSettingsController(
    const QString &prompt, ListKind kind, QWidget *parent)
    : QDialog(parent)
    , m_kind(kind)
    , m_icon(new QLabel)
    , m_formats(formatMenu(kind))
    , m_depths(folderDepthMenu())
    , m_dates(dateMenu())
{
    setWindowTitle(Text::Export());
    auto *title = new ElidedLabel;
    title->setFont(boldFont(title->font()));
    title->setText(prompt);
    QFormLayout *menus = windowForm();
    menus->addRow(Text::ListFormatTitle.withColon(), m_formats);
    menus->addRow(Text::ListFoldersTitle.withColon(), m_depths);
    menus->addRow(Text::ListDatesTitle.withColon(), m_dates);
    auto *choices = new QVBoxLayout;
    choices->setSpacing(12);
    choices->addWidget(title);
    choices->addLayout(menus);
    auto *heading = new QHBoxLayout;
    heading->setSpacing(16);
    heading->addWidget(m_icon, 0, Qt::AlignTop);
    heading->addLayout(choices, 1);

    m_columns = columnBoxes();
    m_explanation = new QLabel(Text::CanisterExplanation());
    m_explanation->setWordWrap(true);
    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::Export());

    QVBoxLayout *column = windowColumn(this);
    // Makes the dialog follow the size of its contents, which changes when changeFormat() swaps
    // the columns for the explanation.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(heading);
    column->addWidget(m_columns);
    column->addWidget(m_explanation);
    column->addWidget(buttons);

    connect(m_formats, &QComboBox::activated, this, [this](int format) { changeFormat(ListFormat(format)); });
    // Takes the format from the menu, not from the preference, because the two differ if the saved
    // format isn't offered here.
    changeFormat(ListFormat(m_formats->currentIndex()));
}

QWidget *PMRExportSettingsController::boxFor(ListPart::Code part)
{
    const ListChoice &choice = listChoices()[part];
    auto *box = new QCheckBox(choice.title());
    bound(box, choice.isWanted);
    // The box lands at the next free index, but changeFormat() looks it up by part. Call this once
    // for each part, in the order of ListPart.
    m_boxes.push_back(box);
    return box;
}

// Puts the options for the whole list on a line of their own, below those for each item.
QWidget *PMRExportSettingsController::columnBoxes()
{
    // Parts below ListPart::Size concern the whole list; the others are columns for each item.
    constexpr int rows = 7, firstOfItems = ListPart::Size;
    auto *boxes = new QWidget;
    auto *grid = new QGridLayout(boxes);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(24);
    grid->setVerticalSpacing(6);
    auto *title = new QLabel(Text::ListColumnsTitle());
    title->setFont(boldFont(title->font()));
    grid->addWidget(title, 0, 0, 1, -1);
    for (const ListChoice &choice : listChoices()) {
        // Items fill a column of seven rows before the next one starts: place 9 goes to row 1 + 9
        // % 7 = 3 of column 9 / 7 = 1. Options for the whole list have a negative place and go
        // side by side in row 9.
        const int place = choice.part - firstOfItems;
        QWidget *box = boxFor(choice.part);
        if (place < 0)
            grid->addWidget(box, rows + 2, choice.part);
        else
            grid->addWidget(box, 1 + place % rows, place / rows);
    }
    // Row 8 stays empty and separates the two groups.
    grid->setRowMinimumHeight(rows + 1, 6);
    return boxes;
}

void PMRExportSettingsController::changeFormat(ListFormat format)
{
    constexpr int iconSide = 64;
    Prefs::listFormat.set(format);
    const bool isText = format == ListFormat::Text || format == ListFormat::IndentedText;
    const bool isXml = format == ListFormat::Xml, isCanister = format == ListFormat::Canister;
    m_icon->setPixmap(tintedIcon(listFormats[int(format)].icon).pixmap(iconSide));
    // Folder depth has a meaning just for catalogs in a text format, as lists of members have no
    // folders.
    m_depths->setEnabled(isText && m_kind == ListKind::Catalogs);
    m_dates->setEnabled(!isCanister);
    m_columns->setVisible(!isCanister);
    m_explanation->setVisible(isCanister);
    // Disabling a box leaves its check mark and preference alone, so the choice is back when a
    // suitable format is selected again.
    m_boxes[ListPart::ColumnHeaders]->setEnabled(isText);
    m_boxes[ListPart::CatalogInformation]->setEnabled(m_kind == ListKind::Catalogs);
    m_boxes[ListPart::TextPreview]->setEnabled(isXml);
    m_boxes[ListPart::Thumbnails]->setEnabled(isXml);
}
