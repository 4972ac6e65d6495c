/*
 * Shows the cataloging options as checkboxes and menus and translates between these and a
 * catSettingsBlock. flagRow() ties each checkbox to a flag and notes the pair in m_switches, which
 * showOptions() uses for writing and saveToSettings() for reading. For Use::Preferences the
 * controls load the defaults themselves and save them after each change by people. For other uses
 * the settings come in through setupFromSettings() and are fetched with saveToSettings(). Presets
 * read the controls into a block, edit it and show it again.
 */
#include "cataloging/windows/catalogingoptions.h"

#include "cataloging/windows/windows.texts.h"
#include "controls/commands/popupmenus.h"
#include "controls/settings/bindings.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/preferences/coreprefs.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <span>

namespace {
using Options = catSettingsBlock;

// The same tables build the checkboxes and drive the presets, so a new entry gets both without
// further code.
struct OptionSwitch {
    TextID text;
    bool Options::*flag;
};

constexpr OptionSwitch archiveSwitches[] = {
    {Text::OptionDiskImages, &Options::diskImages},
    {Text::OptionZip, &Options::zipArchives},
    {Text::OptionStuffIt, &Options::stuffItArchives},
    {Text::OptionRar, &Options::rarArchives},
    {Text::OptionTar, &Options::tarArchives},
};
// These flags leave things out, so reading everything means turning them off.
constexpr OptionSwitch ignoreSwitches[] = {
    {Text::OptionHiddenItems, &Options::ignoreInvisibles},
    {Text::OptionLinks, &Options::ignoreAliases},
    {Text::OptionPackageContents, &Options::ignorePackageContents},
    {Text::OptionFileLabels, &Options::ignoreLabels},
};
constexpr OptionSwitch recordSwitches[] = {
    {Text::OptionFileComments, &Options::finderComments},
    {Text::OptionFileTags, &Options::finderTags},
    {Text::OptionFileCheck, &Options::fileCheck},
};

// The values of the menu items.
constexpr quint32 thumbnailSizes[] = {128, 160, 192, 256, 320, 512, 640, 1024, 2048, 4096};
constexpr quint32 previewSeconds[] = {5, 10, 15, 20, 30};
// The values belong to the items of setupDepthPopup() by position. If that menu changes its order
// or gets more than six items, this list must change with it, as depthMenu() doesn't check the
// index.
constexpr quint32 depths[] = {0, 10, 5, 3, 2, 1};
// The first is only a marker in the menu, larger than all real sizes. saveToSettings() turns it
// into the flag videoContactSheet and the size 1024.
constexpr quint32 contactSheetEntry = 0xFFFF'FFFF, contactSheetSize = 1024;

QComboBox *thumbnailSizeMenu(bool offersContactSheet)
{
    auto *menu = new QComboBox;
    menu->setAccessibleName(
        offersContactSheet ? Text::SizeOfVideoThumbnails() : Text::SizeOfPhotoThumbnails());
    for (const quint32 size : thumbnailSizes)
        menu->addItem(Text::PixelsCount(size), size);
    if (offersContactSheet) {
        menu->insertSeparator(menu->count());
        menu->addItem(Text::FourFrameSheet(), contactSheetEntry);
    }
    // Lets the list open at full length, without scrolling.
    menu->setMaxVisibleItems(menu->count());
    return menu;
}

QComboBox *audioDurationMenu()
{
    auto *menu = new QComboBox;
    menu->setAccessibleName(Text::LengthOfAudioPreviews());
    menu->addItem(Text::NoAudioPreview(), 0u);
    menu->insertSeparator(1);
    for (const quint32 seconds : previewSeconds)
        menu->addItem(Text::SecondsCount(seconds), seconds);
    return menu;
}

QComboBox *depthMenu()
{
    auto *menu = new QComboBox;
    setupDepthPopup(menu, 0);
    for (int index = 0; index < menu->count(); ++index)
        menu->setItemData(index, depths[index]);
    return menu;
}

// Finds the item by its value, not its position. A value that no item has, such as a size of 200,
// gives the index -1.
void selectValue(QComboBox *menu, quint32 value)
{
    safeSelectItemAtIndex(menu, menu->findData(value));
}

void setAll(Options &options, std::span<const OptionSwitch> switches, bool on)
{
    for (const OptionSwitch &one : switches)
        options.*one.flag = on;
}

// The numbers must be values that the menus offer, or showOptions() couldn't select them.
// Thumbnails get 128 even if nothing is to be read: the menu shows it, while saveToSettings()
// stores 0 because the checkbox is off.
void readEverythingOrNothing(Options &options, bool everything)
{
    options.photoMeta = options.videoMeta = options.audioMeta = everything;
    options.textPreviews = options.fonts = everything;
    options.photoThumbSize = options.videoThumbSize = everything ? 640 : 128;
    options.audioPreviewSeconds = everything ? 30 : 0;
    options.videoContactSheet = options.depth = 0;
    options.detectFileSequences = false;
    setAll(options, archiveSwitches, everything);
    setAll(options, ignoreSwitches, !everything);
    setAll(options, recordSwitches, everything);
}

// Entries without a title become separators. isAboutDefaults leaves an entry out in the
// preferences, where the defaults are what is being edited. The separator before that entry has it
// too, so that no two separators follow each other there.
const struct {
    TextID title; // none: a separator
    void (*apply)(Options &) = nullptr;
    bool isAboutDefaults = false;
} presets[] = {
    {Text::PresetMaxSpeed, [](Options &options) { readEverythingOrNothing(options, false); }},
    {Text::PresetMaxData, [](Options &options) { readEverythingOrNothing(options, true); }},
    {{}, nullptr, true},
    {Text::PresetFromDefaults, setupCatalogingPrefs, true},
    {},
    {Text::PresetAllArchives, [](Options &options) { setAll(options, archiveSwitches, true); }},
    {Text::PresetNoArchives, [](Options &options) { setAll(options, archiveSwitches, false); }},
    {},
    {Text::PresetIgnoreAll, [](Options &options) { setAll(options, ignoreSwitches, true); }},
    {Text::PresetIgnoreNone, [](Options &options) { setAll(options, ignoreSwitches, false); }},
};

QCheckBox *extendedFormatSwitch()
{
    static const Pref<bool> wasExplained{"extWarn"};
    auto *box = new QCheckBox(Text::OptionExtendedFormat());
    box->setChecked(true);
    // Every click checks the box again and explains why. setChecked() doesn't emit clicked(), so
    // this can't call itself.
    QObject::connect(box, &QCheckBox::clicked, box, [box] {
        box->setChecked(true);
        runAlert({Text::AlwaysExtendedFormat(), Text::WhatExtendedFormatIs(), {}});
        wasExplained.set(true);
    });
    return box;
}

// These fields are bound to their preferences and aren't part of the settings block, so presets
// and saveToSettings() don't touch them.
QWidget *serialNumberFields()
{
    const auto named = [](QLineEdit *field, TextID name) {
        field->setAccessibleName(name());
        field->setPlaceholderText(name());
        field->setFixedWidth(8 * field->fontMetrics().horizontalAdvance('0'));
        return field;
    };
    return sideBySide({named(bound(new QLineEdit, Prefs::serialPrefix), Text::SerialPrefix),
        named(bound(new QLineEdit, Prefs::nextSerial), Text::SerialCounter),
        named(bound(new QLineEdit, Prefs::serialSuffix), Text::SerialSuffix)});
}
}

CatalogingPreferencesController::CatalogingPreferencesController(Use use)
    : m_use(use)
    , m_photoSize(thumbnailSizeMenu(false))
    , m_videoSize(thumbnailSizeMenu(true))
    , m_audioDuration(audioDurationMenu())
    , m_depth(depthMenu())
{
    for (QComboBox *menu : {m_photoSize, m_videoSize, m_audioDuration, m_depth}) {
        menu->setFixedWidth(m_videoSize->sizeHint().width());
        // activated() comes only from people, not from selectValue(). Otherwise showOptions()
        // would save while half of the controls still had their old values.
        connect(menu, &QComboBox::activated, this, [this] { saveToDefaults(); });
    }
    SettingGroup record{Text::AlsoRecord, {}};
    for (const auto &[text, flag] : recordSwitches)
        record.rows.push_back(flagRow(text, flag));
    SettingsColumn right = {ignoreGroup(), record};
    if (use == Use::Preferences || use == Use::NewCatalog)
        right.push_back(newCatalogsGroup());
    if (use == Use::Update) {
        right.push_back({Text::OnlyThisUpdate,
            {flagRow(Text::OptionNewPhotoThumbnails, &Options::regeneratePhotoThumbs),
                flagRow(Text::OptionNewVideoThumbnails, &Options::regenerateVideoThumbs)}});
    }
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(settingsPane({{mediaGroup(), archivesGroup()}, right}));

    // Elsewhere the controls stay unset until setupFromSettings() is called.
    if (use != Use::Preferences)
        return;
    setupFromDefaults();
    // Changes made elsewhere appear here at once. Reloading emits neither clicked() nor
    // activated(), so it doesn't save again and can't go round in circles.
    Notifications::center().observe(Notify::CatalogingDefaultsChanged, this, [this] { setupFromDefaults(); });
}

SettingRow CatalogingPreferencesController::flagRow(TextID text, Flag flag, QComboBox *menu)
{
    auto *box = new QCheckBox(text());
    m_switches.emplace_back(flag, box);
    // Saving uses clicked(), which only people cause. The menu below uses toggled(), which
    // setChecked() emits too, so it also follows when showOptions() sets the box.
    connect(box, &QCheckBox::clicked, this, [this] { saveToDefaults(); });
    if (menu) {
        // A new box is off, and setting it to off again emits nothing, so the menu has to start
        // disabled.
        menu->setEnabled(false);
        connect(box, &QCheckBox::toggled, menu, &QWidget::setEnabled);
    }
    return {box, menu};
}

SettingGroup CatalogingPreferencesController::mediaGroup()
{
    const std::vector<SettingRow> rows = {
        flagRow(Text::OptionPhotos, &Options::photoMeta, m_photoSize),
        flagRow(Text::OptionVideos, &Options::videoMeta, m_videoSize),
        flagRow(Text::OptionAudio, &Options::audioMeta, m_audioDuration),
        flagRow(Text::OptionTexts, &Options::textPreviews),
        flagRow(Text::OptionFonts, &Options::fonts),
        flagRow(Text::OptionSequences, &Options::detectFileSequences),
    };
    return {Text::MetadataAndPreviews, rows};
}

SettingGroup CatalogingPreferencesController::archivesGroup()
{
    SettingGroup group{Text::LookInside, {}};
    for (const auto &[text, flag] : archiveSwitches)
        group.rows.push_back(flagRow(text, flag));
    return group;
}

SettingGroup CatalogingPreferencesController::ignoreGroup()
{
    SettingGroup group{Text::LeaveOut, {}};
    for (const auto &[text, flag] : ignoreSwitches)
        group.rows.push_back(flagRow(text, flag));
    // The depth is a number and not in m_switches, so showOptions() and saveToSettings() handle it
    // separately.
    group.rows.push_back(SettingRow::titled(Text::FolderDepthToRead(), m_depth));
    return group;
}

SettingGroup CatalogingPreferencesController::newCatalogsGroup()
{
    return {Text::NewCatalogs,
        {{extendedFormatSwitch()},
            SettingRow::titled(Text::NextSerialNumber(), serialNumberFields())
                .withNote(Text::SerialNumberNote)}};
}

QPushButton *CatalogingPreferencesController::makeToolsButton()
{
    auto *button = new QPushButton(Text::Presets());
    // In a dialog the button could otherwise become the default one and open its menu on Return.
    button->setAutoDefault(false);
    auto *menu = new QMenu(button);
    button->setMenu(menu);
    for (const auto &preset : presets) {
        if (preset.isAboutDefaults && m_use == Use::Preferences)
            continue;
        // The action keeps a reference to the entry, which is fine because the table exists as
        // long as the program runs.
        if (preset.title)
            menu->addAction(preset.title(), this, [this, &preset] { change(preset.apply); });
        else
            menu->addSeparator();
    }
    return button;
}

// If a checkbox is off, its menu still has a value, which saveToSettings() would drop.
void CatalogingPreferencesController::change(const std::function<void(catSettingsBlock &)> &preset)
{
    Options options;
    // Most presets change only a few fields, so they start from what the controls show now.
    saveToSettings(options);
    options.photoThumbSize = m_photoSize->currentData().toUInt();
    // With the contact sheet this is the marker and not a size. showOptions() does no harm with
    // it, as it looks at videoContactSheet first.
    options.videoThumbSize = m_videoSize->currentData().toUInt();
    options.audioPreviewSeconds = m_audioDuration->currentData().toUInt();
    preset(options);
    showOptions(options);
    // Showing the options emits none of the signals that save, so it is done here.
    saveToDefaults();
}

void CatalogingPreferencesController::setupFromSettings(const catSettingsBlock &settings)
{
    Options options = settings, defaults;
    // Making thumbnails anew is meant for one update only, so these boxes start off, whatever the
    // settings say.
    options.regeneratePhotoThumbs = options.regenerateVideoThumbs = false;
    // An option that was off has no size. If people turn it on, it gets the default size.
    setupCatalogingPrefs(defaults);
    // With photos off, saveToSettings() has stored a size of 0, which the menu doesn't have. The
    // copy gets the default size instead; the caller's settings stay as they are.
    if (!options.photoMeta)
        options.photoThumbSize = defaults.photoThumbSize;
    if (!options.videoMeta)
        options.videoThumbSize = defaults.videoThumbSize;
    if (!options.audioMeta)
        options.audioPreviewSeconds = defaults.audioPreviewSeconds;
    showOptions(options);
}

void CatalogingPreferencesController::showOptions(const catSettingsBlock &settings)
{
    for (const auto &[flag, box] : m_switches)
        box->setChecked(settings.*flag);
    selectValue(m_photoSize, settings.photoThumbSize);
    selectValue(m_videoSize, settings.videoContactSheet == 1 ? contactSheetEntry : settings.videoThumbSize);
    selectValue(m_audioDuration, settings.audioPreviewSeconds);
    selectValue(m_depth, settings.depth);
}

// Fields without a control keep the value they had in the block. The flags are written first,
// because the sizes below depend on them. With the contact sheet chosen and videos on,
// videoContactSheet is 1 and videoThumbSize 1024; with videos off the flag is still 1 but the size
// is 0.
void CatalogingPreferencesController::saveToSettings(catSettingsBlock &settings) const
{
    for (const auto &[flag, box] : m_switches)
        settings.*flag = box->isChecked();
    const auto value = [](const QComboBox *menu) { return menu->currentData().toUInt(); };
    settings.videoContactSheet = value(m_videoSize) == contactSheetEntry;
    const quint32 videoSize = settings.videoContactSheet ? contactSheetSize : value(m_videoSize);
    settings.photoThumbSize = settings.photoMeta ? value(m_photoSize) : 0;
    settings.videoThumbSize = settings.videoMeta ? videoSize : 0;
    settings.audioPreviewSeconds = settings.audioMeta ? value(m_audioDuration) : 0;
    settings.depth = value(m_depth);
}

void CatalogingPreferencesController::setupFromDefaults()
{
    Options options;
    setupCatalogingPrefs(options);
    setupFromSettings(options);
}

// Does nothing except in the preferences, so the controls can be connected to it for every use.
// Options for a single catalog or update never become the defaults this way.
void CatalogingPreferencesController::saveToDefaults() const
{
    if (m_use != Use::Preferences)
        return;
    Options options;
    saveToSettings(options);
    saveCatSettingsToDefaults(options);
}

void CatalogingPreferencesController::hideEvent(QHideEvent *)
{
    saveToDefaults();
}
