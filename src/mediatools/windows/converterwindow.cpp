/*
 * Holds what the converter windows share: the form, the remembered choices, the question about the
 * folder and the filling of the queue. A derived constructor adds its menus and boxes and ends
 * with addPlaceAndButtons(). convert() then shows the window and, once it is accepted and a place
 * is known, calls the derived conversion() for each file. The jobs carry functions that look up
 * the file and its picture when called, because the catalog may change in the meantime.
 */
#include "mediatools/windows/converterwindow.h"

#include "catalog/changes/remembereditems.h"
#include "catalog/items/asseen.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/selectedfiles.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/look/itemicons.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "mediatools/windows/converters.texts.h"
#include "metadata/client/ffmpegconnector.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>

ConverterWindow::ConverterWindow(TextID title, const ItemList &files, QWidget *parent)
    : QDialog(parent)
    , m_form(windowForm())
{
    setWindowTitle(title());
    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    // `files` must not be empty, because its first item is used for the icon.
    column->addLayout(dialogHeading(iconOfSize(*files.first()), VextalItem::displayNameFromArray(files),
        files.size() == 1 ? files.first()->mediaInfo() : QString()));
    column->addLayout(m_form);
}

QComboBox *ConverterWindow::addMenu(TextID title, const ConversionChoices &choices, int &last)
{
    auto *menu = new QComboBox;
    for (const ConversionChoice &choice : choices) {
        // A separator takes up a row of its own, so a menu index is also an index into `choices`:
        // after one entry and a separator, the next entry has index 2 in both.
        if (choice.title.isNull())
            menu->insertSeparator(menu->count());
        else
            menu->addItem(choice.title);
    }
    menu->setCurrentIndex(last);
    // `last` is kept by reference and must outlive the window. activated() is sent only when a
    // person chooses, not when code sets the index.
    connect(menu, &QComboBox::activated, this, [this, &last](int choice) {
        last = choice;
        selectionMenuChanged();
    });
    m_form->addRow(title.withColon(), menu);
    return menu;
}

QCheckBox *ConverterWindow::addBox(TextID title, bool &last)
{
    auto *box = new QCheckBox(title());
    box->setChecked(last);
    connect(box, &QCheckBox::toggled, this, [&last](bool isOn) { last = isOn; });
    m_form->addRow(QString(), box);
    return box;
}

void ConverterWindow::addPlaceAndButtons(bool &liesBesideOriginal)
{
    m_liesBesideOriginal = addBox(Text::PlaceBesideOriginals, liesBesideOriginal);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(Text::StartConversion(), QDialogButtonBox::AcceptRole);
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (startConvert())
            accept();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    layout()->addWidget(buttons);
    // Sets the initial state of the menus. The override is reached because the derived constructor
    // is already running its body, and whatever it uses must exist by now.
    selectionMenuChanged();
}

int ConverterWindow::choiceOf(const QComboBox *menu)
{
    // A disabled menu counts as its first entry, but keeps its index. If entry 3 was chosen before
    // the menu was disabled, this returns 0, and 3 again once it is enabled.
    return menu->isEnabled() ? menu->currentIndex() : 0;
}

ItemList ConverterWindow::convertibleFiles(
    const ItemList &items, bool (*takes)(const VextalItem &), TextID ffmpegIsNeeded)
{
    if (!ffmpegConnector::sharedManager().hasFoundFFMPEG()) {
        QApplication::beep();
        displayMessage(ffmpegIsNeeded());
        return {};
    }
    return thoseThat(takes, items);
}

bool ConverterWindow::getDestinationFolder()
{
    // m_folder stays null here, which means that the result goes next to the original.
    if (m_liesBesideOriginal->isChecked())
        return true;
    // The parent is used because this dialog has already closed when convert() asks for the
    // folder.
    m_folder = askForFolder(parentWidget(), Text::FolderForConvertedFiles(), Text::Choose());
    if (m_folder.isNull())
        QApplication::beep();
    return !m_folder.isNull();
}

bool ConverterWindow::convert(const ItemList &files, ConversionQueue &queue)
{
    if (!askAbout(files, [this] { return exec() == Accepted && getDestinationFolder(); }))
        return false;
    // Shared by the `find` functions of all jobs, so it lives until the last of them is gone.
    const auto finder = std::make_shared<FileFinder>();
    const auto find = [finder](const RememberedItems &file) {
        const ItemRef item = file.find().first();
        const QString path = item ? finder->path(*item) : QString();
        // Null if the item is gone or its file doesn't exist at that moment.
        return feFileExists(path) ? path : QString();
    };
    QList<Conversion> conversions;
    for (const ItemRef &item : diskByDisk(eachFileOnce(files))) {
        // Use this reference only within the round, because the next emplace_back() may move the
        // elements.
        Conversion &next = conversions.emplace_back(conversion());
        next.folder = m_folder;
        next.find = std::bind_front(find, RememberedItems({item}));
        describe(next, item);
    }
    queue.add(conversions);
    return true;
}

void describe(Conversion &conversion, const ItemRef &item)
{
    constexpr int pictureSide = 128;
    conversion.name = item->name();
    conversion.comment = item->comment();
    conversion.seconds = item->mediaDuration();
    // The name is copied, so the function still works after the Conversion has been moved or
    // destroyed. It must be set before this line.
    conversion.picture = [item, name = conversion.name] {
        const bool isStillIt = item->name() == name; // an update can give the ID to another item
        return isStillIt ? iconOfSize(*item).pixmap(pictureSide).toImage() : QImage();
    };
}

bool hasSuffixAmong(const VextalItem &item, std::initializer_list<const char *> suffixes)
{
    // The comparison is exact, so the suffixes must be written in the same case as
    // fileNameSuffix() returns them.
    const QString suffix = item.fileNameSuffix();
    // Files in archives have no folder where the result could be saved.
    return std::ranges::any_of(suffixes, [&](const char *one) { return suffix == QLatin1StringView(one); })
        && !item.itemIsFolder() && !item.fileIsInsideArchive() && hasFileToRead(item);
}
