/*
 * Builds the dialog for exporting a web gallery and turns its controls into a GallerySettings
 * value. The constructor creates the controls, arranges them in two panes and then fills the menus
 * from the templates, the presets and the database's annotation fields. Choosing a template shows
 * its picture and description and replaces the size of the pictures. Notifications about changed
 * presets refill the two preset menus while the dialog is open. At the end, startExport reads the
 * controls and stores fields, presets and picture size as preferences, from which the next dialog
 * starts.
 */
#include "export/windows/webgallerycontroller.h"

#include "catalog/changes/presetsengine.h"
#include "catalog/database/database.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/commands.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/editors/textfield.h"
#include "controls/fields/numbervalidators.h"
#include "controls/look/itemicons.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/base/notifications.h"
#include "core/base/userlocale.h"
#include "core/text/common.texts.h"
#include "export/gallery/gallery.texts.h"
#include "export/photos/photoexport.h"
#include "export/watermark/watermarkengine.h"
#include "metadata/readers/filetext.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

// Menu choices are remembered by title, not by position, so they survive when entries are added or
// reordered. A renamed entry is no longer found.
static const Pref<QString> templateTitle{"prSelHTMLTemlName"}, nameFieldTitle{"wgNamePopup"},
    captionFieldTitle{"wbCaptionPopup"}, watermarkName{"wgWmName"}, xmpPresetName{"wgXMPPresetName"};
// The XMP preset is also stored as a position. It's only used for the selection while no name is
// stored.
static const Pref<int> lastMediaSize{"wbMediaSize", 1024}, xmpPresetIndex{"EPMDWGMenuIdx"};
static constexpr int leastMediaSize = 128;
static constexpr int firstPresetIndex = 3; // the preference also counts "None" and two separators
static constexpr QSize pictureSize(360, 225);

// Selects the first entry if there is no such title. An empty title would match a separator.
static void selectTitled(QComboBox *menu, const QString &title)
{
    safeSelectItemAtIndex(menu, title.isEmpty() ? 0 : menu->findText(title));
}

// The controls are created without a parent here. They get one when the panes put them into their
// layouts.
VXWebGalleryController::VXWebGalleryController(const ItemList &containers, QWidget *parent)
    : QDialog(parent)
    , m_template(new QComboBox)
    , m_nameField(new QComboBox)
    , m_captionField(new QComboBox)
    , m_sortMode(new QComboBox)
    , m_xmpPreset(new QComboBox)
    , m_watermark(new QComboBox)
    , m_picture(new QLabel)
    , m_description(new QLabel)
    , m_galleryName(new QLineEdit)
    , m_mediaSize(new QLineEdit)
    , m_galleryDescription(new KVTextField)
    , m_onlyPhotos(new QCheckBox(Text::OnlyPhotos()))
    , m_opensInBrowser(new QCheckBox(Text::OpenInBrowser()))
{
    setWindowTitle(Text::WebGallery());
    setWindowModality(Qt::WindowModal); // an application-modal dialog would block the preset editors
    const bool isOne = containers.size() == 1;
    const QString name = VextalItem::displayNameFromArray(containers);
    // With several containers, the field stays empty and their common display name appears only in
    // the heading.
    if (isOne)
        m_galleryName->setText(name);
    m_opensInBrowser->setChecked(true);

    auto *across = new QHBoxLayout;
    across->setSpacing(betweenColumns);
    across->addWidget(templatePane());
    across->addWidget(pagesPane());
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(Text::ExportGallery(), QDialogButtonBox::AcceptRole);
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        // The dialog stays open if either check fails, and the watermark is only checked once the
        // template has passed. With "None", the watermark's name is empty.
        if (isUsable(chosenTemplate()) && isMarkedAsWanted(m_watermark->currentData().toString()))
            QDialog::accept();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    QVBoxLayout *column = windowColumn(this);
    // The dialog always has the size its contents ask for, so it grows when a template has a long
    // description.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(dialogHeading(
        isOne ? iconOfSize(*containers.first()) : tintedIcon("FileCode"), name, Text::GalleryNote()));
    column->addLayout(across);
    column->addWidget(buttons);

    // The templates must be filled in before the signal is connected. The first item added to an
    // empty combo box becomes the current one and emits currentIndexChanged, so
    // newTemplateSelected would overwrite the stored title before setupTemplates reads it. That's
    // why it is called once by hand afterwards.
    setupTemplates();
    setupXMPPresetsMenu();
    setupWatermarkPresetsMenu();
    setupFieldSelectorMenus();
    setupSortMenu();
    connect(m_template, &QComboBox::currentIndexChanged, this, &VXWebGalleryController::newTemplateSelected);
    newTemplateSelected();
    Notifications::center().observe(Notify::PresetsChanged, this, [this] { setupXMPPresetsMenu(); });
    Notifications::center().observe(
        Notify::WatermarkPresetsChanged, this, [this] { setupWatermarkPresetsMenu(); });
}

QWidget *VXWebGalleryController::templatePane()
{
    m_picture->setFixedSize(pictureSize);
    m_picture->setAlignment(Qt::AlignCenter);
    m_description->setWordWrap(true);
    // Otherwise QLabel would guess the format, and a description that looks like HTML would be
    // rendered as such.
    m_description->setTextFormat(Qt::PlainText);
    m_description->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    m_description->setFixedWidth(pictureSize.width());
    m_description->setContentsMargins(0, 6, 0, 0);
    // Room for four lines, so that the dialog doesn't change its height between templates with
    // short descriptions.
    m_description->setMinimumHeight(4 * fontMetrics().lineSpacing());
    m_template->setAccessibleName(Text::Template());
    return settingsPane({{{Text::Template, {{m_template}, {m_picture}, {m_description}}}}});
}

QWidget *VXWebGalleryController::pagesPane()
{
    const int width = 32 * fontMetrics().horizontalAdvance('0');
    m_galleryDescription->setFixedHeight(3 * fontMetrics().lineSpacing() + 12);
    m_galleryDescription->setAllowReturnsInText(true);
    m_mediaSize->setValidator(new VXNumberFormatter(m_mediaSize));
    // Five digits allow up to 99999. The actual limits are applied in startExport.
    m_mediaSize->setMaxLength(5);
    m_mediaSize->setFixedWidth(width / 4);
    // Puts an edit button beside a preset menu. The menu gives up the width of the button and 6
    // pixels for the gap, so that the pair lines up with the other fields. The button keeps only
    // the pointer to the command, so pass a string literal.
    const auto withEditor = [width](QComboBox *presets, const char *command, const QString &title) {
        QPushButton *edit = plainButton(Text::EditPresets(), [command] { Commands::run(command); });
        edit->setAccessibleName(title);
        presets->setFixedWidth(width - edit->sizeHint().width() - 6);
        return sideBySide({presets, edit});
    };
    for (QWidget *control : std::initializer_list<QWidget *>{
             m_galleryName, m_galleryDescription, m_nameField, m_captionField, m_sortMode})
        control->setFixedWidth(width);
    // For the two preset menus, only the lead of a titled row is used, because their field is the
    // menu together with its button.
    return settingsPane({{
        {Text::Pages,
            {
                SettingRow::titled(Text::GalleryName(), m_galleryName),
                SettingRow::titled(Text::GalleryDescription(), m_galleryDescription),
                SettingRow::titled(Text::NameField(), m_nameField),
                SettingRow::titled(Text::Caption(), m_captionField),
                SettingRow::titled(Text::SortedBy(), m_sortMode),
                {m_onlyPhotos},
                {m_opensInBrowser},
            }},
        {Text::Pictures,
            {
                SettingRow::titled(Text::LongerSide(), m_mediaSize),
                {SettingRow::titled(Text::XmpPreset(), m_xmpPreset).lead,
                    withEditor(m_xmpPreset, "showXMPPResets", Text::EditXmpPresets())},
                {SettingRow::titled(Text::Watermark(), m_watermark).lead,
                    withEditor(m_watermark, "showWaterMarkEditor", Text::EditWatermarkPresets())},
            }},
    }});
}

void VXWebGalleryController::setupTemplates()
{
    // The last two of the program's own templates form a group of their own, so there must be at
    // least two.
    constexpr qsizetype plainOnes = 2;
    const auto add = [this](const QList<GalleryTemplate> &templates) {
        for (const GalleryTemplate &each : templates) {
            // Each item carries its index in m_templates, because separators shift the positions
            // in the menu. With five own templates, the separator is at position 3, and the item
            // at position 4 carries index 3.
            m_template->addItem(each.title, m_templates.size());
            m_templates << each;
        }
    };
    const QList<GalleryTemplate> own = ownGalleryTemplates();
    createTemplateFolder();
    const QList<GalleryTemplate> ofPeople = galleryTemplatesOfPeople();
    add(own.first(own.size() - plainOnes));
    m_template->insertSeparator(m_template->count());
    add(own.last(plainOnes));
    if (!ofPeople.isEmpty())
        m_template->insertSeparator(m_template->count());
    add(ofPeople);
    selectTitled(m_template, templateTitle.get());
}

const GalleryTemplate &VXWebGalleryController::chosenTemplate() const
{
    // The item's data is the index, not its position in the menu. Without a current item, toInt()
    // gives 0 and thus the first template. The reference stays valid because the list only grows
    // in setupTemplates.
    return m_templates[m_template->currentData().toInt()];
}

void VXWebGalleryController::newTemplateSelected()
{
    // This is saved at once, so the template is remembered even if the dialog is cancelled. The
    // other preferences wait for startExport.
    templateTitle.set(m_template->currentText());
    const GalleryTemplate &design = chosenTemplate();
    showDescription(design);
    // A template can prescribe a size. Otherwise the size of the last export is used. Either way,
    // this replaces what was typed before.
    const int size = mediaSizeOfTemplate(design);
    m_mediaSize->setText(QString::number(size > 0 ? size : lastMediaSize.get()));
}

void VXWebGalleryController::showDescription(const GalleryTemplate &design)
{
    const QPixmap picture(design.pathOf("about.jpg"));
    const double ratio = devicePixelRatioF();
    // Scales to device pixels, so that the picture is sharp on dense screens: with a ratio of 2,
    // it fits into 720 x 450 pixels and is shown within 360 x 225. A missing picture stays null,
    // which empties the label.
    QPixmap fitting = picture.isNull()
        ? picture
        : picture.scaled(pictureSize * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    fitting.setDevicePixelRatio(ratio);
    m_picture->setPixmap(fitting);

    // Keeps only the language of the locale: "de_DE" becomes "de", so "about.de.rtf" is tried
    // first and then "about.rtf".
    const QString language = userLocale().name().section('_', 0, 0);
    for (const QString &name : {"about." + language + ".rtf", QString("about.rtf")}) {
        if (const QString path = design.pathOf(name); !path.isNull()) {
            // The job itself only reads the text. The label is set by the function it returns,
            // which owns the text. The path is captured by value because the local variable ends
            // with this block.
            m_reader.start([this, path](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
                constexpr quint32 mostLetters = 2000;
                return [this, text = textOfFile(path, mostLetters, {}, isWanted)] {
                    m_description->setText(text);
                };
            });
            return;
        }
    }
    // A reading started for the previous template could otherwise still replace the text that is
    // set here.
    m_reader.stop();
    m_description->setText(design.page("about.txt").trimmed());
}

// Fills the menu with "None" and the presets, and keeps the selection. The first time, selects `stored`.
static void fillWithPresets(QComboBox *menu, const QStringList &presets, const QString &stored)
{
    // This must be read before the menu is cleared. If the selected preset was deleted or renamed
    // in the meantime, its title isn't found and "None" gets selected.
    const QString chosen = menu->count() == 0 ? stored : menu->currentText();
    menu->clear();
    menu->addItem(Text::None());
    if (!presets.isEmpty())
        menu->insertSeparator(1);
    // Presets carry their name as data, while "None" carries nothing. An empty currentData()
    // therefore means that no preset is chosen.
    for (const QString &preset : presets)
        menu->addItem(preset, preset);
    selectTitled(menu, chosen);
}

void VXWebGalleryController::setupXMPPresetsMenu()
{
    const QStringList presets = VXXMPPresetsEngine::singleton().presets();
    // Converts the stored position to an index in the list: 4 means index 1, the second preset.
    // For "None", 0 gives -3, and value() returns an empty string for an index out of range.
    const QString older = presets.value(xmpPresetIndex.get() - firstPresetIndex);
    fillWithPresets(m_xmpPreset, presets, xmpPresetName.get().isEmpty() ? older : xmpPresetName.get());
}

void VXWebGalleryController::setupWatermarkPresetsMenu()
{
    QStringList names;
    for (const QVariantMap &preset : TavWatermarkEngine::singleton().presets())
        names << preset.value(WatermarkKey::Name).toString();
    fillWithPresets(m_watermark, names, watermarkName.get());
}

// Fills the menus with the program's own values, "None", and the database's annotation fields.
void VXWebGalleryController::setupFieldSelectorMenus()
{
    struct Field {
        TextID title;
        const char *selector;
    };
    const auto fill = [](QComboBox *menu, std::initializer_list<Field> fields, const Pref<QString> &chosen) {
        for (const Field &field : fields)
            menu->addItem(field.title(), QString(field.selector));
        menu->insertSeparator(menu->count());
        // "None" has no data, so startExport looks up an empty selector for it.
        menu->addItem(Text::None());
        VXCoreDatabase *database = VXCoreDatabase::instance();
        const QStringList annotations = database ? database->annoationsFieldNames() : QStringList();
        // Without this check, the menu would end with a separator if all annotation fields are
        // unnamed or no database is open.
        if (std::ranges::any_of(annotations, [](const QString &name) { return !name.isEmpty(); }))
            menu->insertSeparator(menu->count());
        for (qsizetype i = 0; i < annotations.size(); ++i) {
            // Unnamed fields are left out but still counted, because the selector depends on the
            // field's position. The names "Client", "" and "Job" give CUST-1 and CUST-3.
            if (!annotations[i].isEmpty())
                menu->addItem(annotations[i], QString("CUST-%1").arg(i + 1));
        }
        selectTitled(menu, chosen.get());
    };
    fill(m_nameField,
        {{Text::Name, "name"}, {Text::NameWithoutSuffix, "nameNoSuffix"},
            {Text::MediaInformation, "objectInfo"}, {Text::GPSPosition, "EXIFGPS"}},
        nameFieldTitle);
    fill(m_captionField,
        {{Text::Caption, "IPTCCaption"}, {Text::AlternativeText, "XMPAltTextString"},
            {Text::ExtendedDescription, "XMPExtendedDescrString"}, {Text::Comment, "comment"}},
        captionFieldTitle);
}

void VXWebGalleryController::setupSortMenu()
{
    // The position in this menu is itself the sort mode that startExport passes on, so the orders
    // must come first and without separators between them.
    for (const ItemOrder &order : galleryOrders())
        m_sortMode->addItem(order.title());
    m_sortMode->insertSeparator(m_sortMode->count());
    // The position must equal the constant for the same reason. The separator takes up a position
    // too: after n orders it is at n, so the entry directly behind it is at n + 1.
    m_sortMode->insertItem(randomGalleryOrder, Text::RandomOrder());
}

bool VXWebGalleryController::opensInBrowser() const
{
    return m_opensInBrowser->isChecked();
}

std::optional<GallerySettings> VXWebGalleryController::startExport() const
{
    // The object stays local until the XMP preset has been read. If that fails, the early return
    // leaves the preferences below as they were.
    GallerySettings settings;
    settings.design = chosenTemplate();
    settings.name = m_galleryName->text();
    settings.description = m_galleryDescription->stringValue();
    settings.nameField = AnnotationSelector::named(m_nameField->currentData().toString());
    settings.captionField = AnnotationSelector::named(m_captionField->currentData().toString());
    settings.sortMode = m_sortMode->currentIndex();
    settings.onlyPhotos = m_onlyPhotos->isChecked();
    // A size outside the limits is corrected silently, and the corrected one is also remembered:
    // 50 becomes 128.
    settings.mediaSize =
        qBound(leastMediaSize, VXNumberFormatter::intOf(m_mediaSize->text()), largestGalleryPicture);
    const QString preset = m_xmpPreset->currentData().toString();
    VXXMPPresetsEngine &presets = VXXMPPresetsEngine::singleton();
    // An empty string means that no preset is wanted, whereas an empty optional means that the
    // chosen one couldn't be read.
    const std::optional<QString> xmpPreset = preset.isEmpty() ? QString() : presets.presetForFiles(preset);
    if (!xmpPreset)
        return {};
    settings.xmpPreset = *xmpPreset;
    const TavWatermarkEngine &watermarks = TavWatermarkEngine::singleton();
    const QString watermark = m_watermark->currentData().toString();
    // The function holds its own copy of the preset, so later changes in the editor don't affect a
    // running export. Within this statement, `preset` is the watermark's settings; below, it is
    // the XMP preset's name again.
    if (const QVariantMap preset = watermarks.copyPresetByName(watermark); !preset.isEmpty())
        settings.watermark = [=, &watermarks](
                                 const QImage &image) { return watermarks.watermarkImage(image, preset); };

    watermarkName.set(watermark);
    nameFieldTitle.set(m_nameField->currentText());
    captionFieldTitle.set(m_captionField->currentText());
    lastMediaSize.set(settings.mediaSize);
    xmpPresetName.set(preset);
    // The inverse of the calculation in setupXMPPresetsMenu: the second preset, index 1, is stored
    // as 4. Store it together with the name, or an empty name would bring back an older choice
    // instead of "None".
    xmpPresetIndex.set(preset.isEmpty() ? 0 : firstPresetIndex + int(presets.presets().indexOf(preset)));
    return settings;
}
