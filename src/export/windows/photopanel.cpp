/*
 * Runs the window that exports photos, and the menu command that opens it. The command picks the
 * photos whose files can be read and hands them to the one shared panel, which fills its controls
 * from the preferences each time it is run. On export, the controls are turned into a PhotoExport,
 * stored as the next defaults, and passed on with the items after a check that these are still as
 * they were when the panel opened. m_items and m_seen belong together: both are set when the panel
 * is run and both are dropped when it closes.
 */
#include "export/windows/photopanel.h"

#include "catalog/changes/presetsengine.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/nametemplate.h"
#include "catalog/items/selectedfiles.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/fields/fields.texts.h"
#include "controls/fields/namevariablemenu.h"
#include "controls/fields/numbervalidators.h"
#include "controls/look/itemicons.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"
#include "export/photos/photoexport.h"
#include "export/photos/photos.texts.h"
#include "export/watermark/watermarkengine.h"
#include "export/windows/photos.texts.h"
#include "export/windows/windows.texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSlider>
#include <QStandardPaths>

// Written as soon as a folder is chosen in editPath(), not in remember(), so it outlasts a
// cancelled export.
static const Pref<QString> lastFolder{"exportPhotoPath"};
static const Pref<int> lastFormat{"EPFormat", 0, {0, int(PhotoFormat::Heic)}};
// Holds pixels, not a menu index; 0 stands for the full size. The upper limit is the same as in
// settings().
static const Pref<int> lastSize{"ExportPhotoSize", 0, {0, 65500}};
static const Pref<double> lastQuality{"ExportPhotoJPGQuality", PhotoExport().quality};
static const Pref<int> lastColors{"slColorProfile", 0, {0, 6}};
static const Pref<bool> lastExif{"EPAddEXIF", false};
// Has no range because the number of presets varies; updateMetadataMenu() checks it against the
// menu instead.
static const Pref<int> lastMetadata{"EPMDMenuIdx", 0};
// Older versions stored only the index of a preset, which changes with the list of presets.
static const Pref<QString> lastPreset{"EPMDPresetName"};
static const Pref<QString> lastWatermark{"EPMDWmName"};

// Menu indexes as stored in the preferences. The missing ones are separators.
static constexpr int firstColors = 2, originalMetadata = 2, firstPreset = 4;
// Follows from sizeNames(): full size is 0, a separator 1, the fixed sizes 2 to 5, another
// separator 6, and the free size 7. Adding a size moves this index.
static constexpr int customSize = 7;
// Pairs of menu index and pixels. sizeNames() adds the entries in this order, so the indexes must
// rise one by one from 2.
static constexpr std::pair<int, int> sizes[] = {{2, 1600}, {3, 1200}, {4, 800}, {5, 640}};

// An empty title becomes a separator. Separators take up an index too, which the index constants
// above rely on.
static QComboBox *menuOf(const QStringList &titles)
{
    auto *menu = new QComboBox;
    for (const QString &title : titles) {
        if (title.isEmpty())
            menu->insertSeparator(menu->count());
        else
            menu->addItem(title);
    }
    return menu;
}

// Older versions stored this with every export, even if nobody had chosen it.
static constexpr double formerDefault = 0.25;

// The slider shows the quality as JPEG encoders define it, which people know from other programs.
static int shownQuality()
{
    // A stored 0.25 is taken as never chosen and replaced by the present default. remember() makes
    // sure that a real choice of 0.25 isn't stored as exactly that.
    const double quality = lastQuality.get();
    return encoderQuality(quality == formerDefault ? PhotoExport().quality : quality);
}

// Undoes encoderQuality() by placing the number on a straight line between its two ends. If these
// were 20 and 100, 60 would give 0.5. The ends are doubles, so the division keeps its fraction.
static double qualityShownAs(int number)
{
    const double worst = encoderQuality(0), best = encoderQuality(1);
    return (number - worst) / (best - worst);
}

static QString usualFolder()
{
    const QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    return fePathIsFolder(desktop) ? desktop : QDir::homePath();
}

// The original profile and the separator take up 0 and 1, so the choices start at firstColors, in
// the order in which settings() looks them up.
static QStringList profileNames()
{
    QStringList names{Text::KeepOriginal(), {}};
    for (const ColorProfileChoice &choice : colorProfileChoices())
        names << choice.name;
    return names;
}

static QStringList sizeNames()
{
    QStringList names{Text::FullSize(), {}};
    for (const auto &[place, pixels] : sizes)
        names << Text::SizeInPixels(pixels);
    return names << QString() << Text::OtherSize();
}

VXExportPhotoPanel::VXExportPhotoPanel()
    : ToolWindow({"exportPhotoFrame"})
    , m_column(windowColumn(this))
    , m_folder(new ElidedLabel)
    , m_customSize(new QLineEdit)
    , m_format(menuOf({"JPEG", "TIFF", "PNG", "PDF", "HEIC"}))
    , m_size(menuOf(sizeNames()))
    , m_colors(menuOf(profileNames()))
    , m_metadata(new QComboBox)
    , m_watermark(new QComboBox)
    , m_quality(new QSlider(Qt::Horizontal))
    , m_exif(new QCheckBox(Text::KeepExif()))
    , m_marks(new QCheckBox(Text::AddWatermarkToPhotos()))
    , m_renames(new QCheckBox(Text::RenamePhotos()))
    , m_editMarks(plainButton(Text::EditWatermarks(), [] { Commands::run("showWaterMarkEditor"); }))
    , m_template(new QLineEdit)
    , m_startNumber(new QLineEdit("1"))
    , m_variables(new VXPopupButton("gear", Text::InsertVariable()))
    , m_example(new QLabel)
{
    setWindowTitle(Text::ExportPhotos());
    // Ties the window to the size its contents ask for, so it follows when the heading is
    // replaced.
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    QFormLayout *form = windowForm();
    addPictureOptions(*form);
    addNameOptions(*form);
    m_column->addLayout(form);
    auto *buttons = new QDialogButtonBox;
    auto *go = buttons->addButton(Text::Export(), QDialogButtonBox::AcceptRole);
    setDialogButtons(go, addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole));
    connect(buttons, &QDialogButtonBox::accepted, this, &VXExportPhotoPanel::doExport);
    connect(buttons, &QDialogButtonBox::rejected, this, &VXExportPhotoPanel::cancel);
    m_column->addWidget(buttons);

    // The watermark editor can be opened from this panel, so the menu has to follow changes while
    // the panel is showing.
    Notifications::center().observe(
        Notify::WatermarkPresetsChanged, this, [this] { updateWatermarkPresetMenu(); });
    for (QCheckBox *box : {m_marks, m_renames})
        connect(box, &QCheckBox::toggled, this, &VXExportPhotoPanel::enableOptions);
    for (QComboBox *menu : {m_format, m_size})
        connect(menu, &QComboBox::currentIndexChanged, this, &VXExportPhotoPanel::enableOptions);
    // textChanged also reports changes made by code, so names inserted through the variable menu
    // update the example as well.
    for (QLineEdit *field : {m_template, m_startNumber})
        connect(field, &QLineEdit::textChanged, this, &VXExportPhotoPanel::updateExampleName);
}

// Created at first use and never deleted, so no widget is destroyed by static cleanup after the
// application object is gone.
VXExportPhotoPanel &VXExportPhotoPanel::singleton()
{
    static auto *const panel = new VXExportPhotoPanel;
    return *panel;
}

void VXExportPhotoPanel::addPictureOptions(QFormLayout &form)
{
    m_folder->setMinimumWidth(34 * fontMetrics().horizontalAdvance('0'));
    m_folder->setAccessibleName(Text::ExportFolder());
    m_customSize->setValidator(new VXNumberFormatter(m_customSize));
    m_customSize->setFixedWidth(8 * fontMetrics().horizontalAdvance('0'));
    for (QWidget *size : std::initializer_list<QWidget *>{m_size, m_customSize})
        size->setAccessibleName(Text::LongestSide());
    // The slider works in encoder numbers throughout. shownQuality() converts on the way in and
    // qualityShownAs() on the way out.
    m_quality->setRange(encoderQuality(0), encoderQuality(1));
    m_quality->setAccessibleName(Text::PictureQuality());
    auto *quality = new QLabel;
    quality->setFixedWidth(4 * fontMetrics().horizontalAdvance('0'));
    quality->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(m_quality, &QSlider::valueChanged, quality, qOverload<int>(&QLabel::setNum));
    m_watermark->setAccessibleName(Text::AddWatermarkToPhotos());
    auto *exifNote = new QLabel(Text::ExifNote());
    exifNote->setForegroundRole(QPalette::PlaceholderText);
    m_exif->setAccessibleDescription(Text::ExifNote());

    form.addRow(Text::ExportFolder.withColon(),
        sideBySide({m_folder, plainButton(Text::Choose.withEllipsis(), [this] { editPath(); })}));
    form.addRow(Text::PictureFormatTitle.withColon(), m_format);
    form.addRow(Text::PictureQuality.withColon(), sideBySide({m_quality, quality}));
    form.addRow(Text::LongestSide.withColon(), sideBySide({m_size, m_customSize}));
    form.addRow(Text::ColorProfile.withColon(), m_colors);
    form.addRow(Text::MetadataToKeep.withColon(), m_metadata);
    form.addRow(QString(), m_exif);
    form.addRow(QString(), exifNote);
    form.addRow(m_marks, sideBySide({m_watermark, m_editMarks}));
}

void VXExportPhotoPanel::addNameOptions(QFormLayout &form)
{
    setupVariableMenu(*m_variables, NameVariable::Xmp, *m_template);
    m_template->setAccessibleName(Text::RenamePhotos());
    m_startNumber->setValidator(new VXNumberFormatter(m_startNumber));
    m_startNumber->setFixedWidth(10 * fontMetrics().horizontalAdvance('0'));
    // Without this, QLabel would guess the format, and a name that looks like HTML would be shown
    // as markup.
    m_example->setTextFormat(Qt::PlainText);
    // The label's own width is ignored, as a long example name would otherwise widen the window,
    // which has the size of its contents.
    m_example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    form.addRow(m_renames, sideBySide({m_template, m_variables}));
    form.addRow(Text::FirstNumber.withColon(), m_startNumber);
    form.addRow(Text::ExampleName.withColon(), m_example);
}

// Works only from the current state of the controls, so it can be called at any time and as often
// as needed.
void VXExportPhotoPanel::enableOptions()
{
    const bool isJpeg = m_format->currentIndex() == int(PhotoFormat::Jpeg);
    m_quality->parentWidget()->setEnabled(isJpeg); // also the number next to the slider
    m_customSize->setEnabled(m_size->currentIndex() == customSize);
    m_watermark->setEnabled(m_marks->isChecked());
    m_editMarks->setEnabled(m_marks->isChecked());
    for (QWidget *widget :
        std::initializer_list<QWidget *>{m_template, m_variables, m_startNumber, m_example})
        widget->setEnabled(m_renames->isChecked());
}

// Expects at least one item, since the heading uses the first. If the panel is already open, the
// new items replace the earlier ones and the controls are filled again.
void VXExportPhotoPanel::runPhotoExportForItems(const ItemList &items)
{
    m_items = eachFileOnce(items);
    // Taken from the list without duplicates, the same one that doExport() later exports, so the
    // check there covers exactly those items.
    m_seen = asSeen(m_items);
    showItems();
    const QString folder = lastFolder.get();
    m_folder->setText(feMayLeadToFolder(folder) ? folder : usualFolder());
    m_format->setCurrentIndex(lastFormat.get());
    m_quality->setValue(shownQuality());
    const int pixels = lastSize.get();
    const auto known = std::ranges::find(sizes, pixels, &std::pair<int, int>::second);
    // A stored 1200 selects index 3, 0 selects the full size, and 1000, which isn't in the list,
    // selects the free size with 1000 in its field.
    m_size->setCurrentIndex(known != std::end(sizes) ? known->first : pixels ? customSize : 0);
    m_customSize->setText(QString::number(pixels));
    m_colors->setCurrentIndex(lastColors.get());
    updateMetadataMenu();
    updateWatermarkPresetMenu();
    updateExampleName();
    enableOptions();
    showGUI();
}

void VXExportPhotoPanel::showItems()
{
    replaceHeading(m_column, m_heading,
        dialogHeading(iconForItem(*m_items.first()), VextalItem::displayNameFromArray(m_items),
            Text::ExportPhotosNote()));
}

// Keeps the fixed places: 0 for none, 2 for the original and, after a second separator at 3, the
// presets from 4 on.
void VXExportPhotoPanel::updateMetadataMenu()
{
    m_metadata->clear();
    m_metadata->addItem(Text::NoMetadata());
    m_metadata->insertSeparator(1);
    m_metadata->addItem(Text::KeepOriginal());
    const QStringList presets = VXXMPPresetsEngine::singleton().presets();
    if (!presets.isEmpty())
        m_metadata->insertSeparator(m_metadata->count());
    m_metadata->addItems(presets);
    // A stored name wins over the stored index. A name that is gone gives -1 and an index past the
    // end is too large; both fall back to 0, no metadata.
    const int last = lastPreset.get().isEmpty() ? lastMetadata.get() : m_metadata->findText(lastPreset.get());
    m_metadata->setCurrentIndex(last < m_metadata->count() ? qMax(0, last) : 0);
}

void VXExportPhotoPanel::updateWatermarkPresetMenu()
{
    // Has to be read before clear(), which empties the current text.
    const QString before = m_watermark->currentText();
    m_watermark->clear();
    for (const QVariantMap &preset : TavWatermarkEngine::singleton().presets())
        m_watermark->addItem(preset.value(WatermarkKey::Name).toString());
    for (const QString &name : {lastWatermark.get(), before}) { // a newer choice wins over the stored one
        // An empty name is skipped, since it could otherwise match a preset without a name.
        if (const int place = m_watermark->findText(name); place >= 0 && !name.isEmpty())
            m_watermark->setCurrentIndex(place);
    }
}

void VXExportPhotoPanel::updateExampleName()
{
    // There are no items while the panel is closed, so the first one can't be taken for granted
    // here.
    if (m_template->text().isEmpty() || m_items.isEmpty())
        return m_example->clear();
    const QString name =
        NameTemplate(m_template->text()).newItemName(*m_items.first(), 0, m_startNumber->text());
    m_example->setText(name);
}

// A null folder means that nothing was chosen, and both the label and the preference stay as they
// are.
void VXExportPhotoPanel::editPath()
{
    const QString folder = askForFolder(this, Text::ExportPhotos(), Text::Choose(), m_folder->text());
    if (folder.isNull())
        return;
    m_folder->setText(folder);
    lastFolder.set(folder);
}

std::optional<PhotoExport> VXExportPhotoPanel::settings() const
{
    PhotoExport settings;
    settings.folder = m_folder->text();
    settings.format = PhotoFormat(m_format->currentIndex());
    settings.quality = qualityShownAs(m_quality->value());
    settings.keepsExif = m_exif->isChecked();
    const int size = m_size->currentIndex();
    // The reverse of the lookup in runPhotoExportForItems(): index 3 gives 1200, index 0 gives 0
    // for the full size, and a typed 70000 is cut to 65500.
    const auto known = std::ranges::find(sizes, size, &std::pair<int, int>::first);
    settings.longestSide = known != std::end(sizes) ? known->second
        : size == customSize ? qBound(0, VXNumberFormatter::intOf(m_customSize->text()), 65500)
                             : 0;
    // Index 2 becomes 0, the first profile. "Keep original" becomes -2 and leaves the colour space
    // at its default.
    if (const int colors = m_colors->currentIndex() - firstColors; colors >= 0)
        settings.colorSpace = colorProfileChoices()[size_t(colors)].colorSpace;
    const int metadata = m_metadata->currentIndex();
    settings.keepsWritten = metadata == originalMetadata;
    // Presets are looked up by name, so a list that changed since the menu was filled can't lead
    // to a different preset.
    if (metadata >= firstPreset) {
        const auto preset = VXXMPPresetsEngine::singleton().presetForFiles(m_metadata->currentText());
        if (!preset)
            return {};
        settings.xmpPreset = *preset;
    }
    if (m_marks->isChecked())
        settings.watermark = "" + m_watermark->currentText(); // not null, even if there is none
    // The template stays at its default unless renaming is on, whatever is left in the field.
    if (m_renames->isChecked())
        settings.nameTemplate = m_template->text();
    settings.startNumber = m_startNumber->text();
    return settings;
}

void VXExportPhotoPanel::remember(const PhotoExport &settings) const
{
    lastFormat.set(m_format->currentIndex());
    lastSize.set(settings.longestSide);
    constexpr double tooLittleToShow = 0.001; // tells people's choice from the former default
    // A chosen 0.25 is stored as 0.251, which shownQuality() doesn't mistake for the former
    // default.
    lastQuality.set(settings.quality == formerDefault ? formerDefault + tooLittleToShow : settings.quality);
    lastColors.set(m_colors->currentIndex());
    lastExif.set(settings.keepsExif);
    lastMetadata.set(m_metadata->currentIndex());
    // The empty name makes updateMetadataMenu() go by the index, which is fixed for the entries
    // above the presets.
    lastPreset.set(m_metadata->currentIndex() < firstPreset ? QString() : m_metadata->currentText());
    // An export without a watermark keeps the last name, so that it is selected again next time.
    if (!settings.watermark.isEmpty())
        lastWatermark.set(settings.watermark);
}

// The order matters: the choices are stored even if the items have changed since, and in that case
// the panel stays open with nothing exported.
void VXExportPhotoPanel::doExport()
{
    const std::optional<PhotoExport> wanted = settings();
    if (!wanted)
        return;
    remember(*wanted);
    if (!m_seen.stillHold(ItemUse::OnlyReads))
        return;
    // cancel() clears m_items, so the export needs its own copy.
    const ItemList items = m_items;
    cancel();
    exportPhotosDoTheExport(items, *wanted);
}

// Also runs after a successful start of an export. The window is only hidden, to be used again,
// but lets go of its items.
void VXExportPhotoPanel::cancel()
{
    hide();
    m_items.clear();
    m_seen = {};
}

void exportPhotos(const ItemList &items)
{
    // The panel relies on a first item, so an empty list mustn't reach it.
    if (!items.isEmpty())
        VXExportPhotoPanel::singleton().runPhotoExportForItems(items);
}

static bool isPhotoOrPdf(const VextalItem &item)
{
    return item.canExportPhoto();
}

static bool isExportablePhoto(const VextalItem &item)
{
    return isPhotoOrPdf(item) && hasFileToRead(item);
}

// Of 5 photos with 3 readable files, 3 are exported and 2 are reported as left out. Items that
// aren't photos are dropped without a message.
static void exportPhotosOf(const ItemRequest &request)
{
    const ItemList photos = thoseThat(isPhotoOrPdf, request.items);
    const ItemList readable = thoseThat(hasFileToRead, photos);
    // Counts are taken now and kept by value. The message only informs, so the answer is true with
    // or without it.
    const auto tellOfOthers = [others = photos.size() - readable.size()] {
        if (others > 0)
            displayMessage(CountedText{Text::OnePhotoIsLeftOut, Text::PhotosAreLeftOut}(others));
        return true;
    };
    if (askAbout(readable, tellOfOthers, ItemUse::OnlyReads))
        exportPhotos(readable);
}

std::span<const ItemCommand> photoExportCommands()
{
    // Static because the returned span only points to the rows and doesn't own them.
    static const ItemCommand rows[] = {
        {"exportPhoto", Text::MenuExportPhotos, MenuPlace(Text::MenuExport), any<isExportablePhoto>,
            exportPhotosOf},
    };
    return rows;
}
