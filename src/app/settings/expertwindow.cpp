/*
 * Shows the expert settings in a window of fixed size and can reset them. Each row is tied to a
 * Pref, so there is no Save button for them; the settings file is written when the window hides or
 * after a reset. The ignore lists are edited in a second window, which is made when first needed
 * and does its own saving.
 */
#include "app/settings/expertwindow.h"

#include "app/settings/ignorelisteditor.h"
#include "app/settings/settings.texts.h"
#include "catalog/records/catalogprefs.h"
#include "cataloging/request/catalogingprefs.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/preferences.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/client/movieprefs.h"
#include "metadata/client/writingprefs.h"
#include "search/query/searchprefs.h"

#include <QBoxLayout>
#include <QPushButton>

// This window doesn't show these settings, but the button resets them.
static const Pref<bool> readProtectedImages{"readProtectedDMG", false};
static const Pref<bool> canCloseMainWindow{"CanCloseMainWindow", false};
static const Pref<bool> openWithOnlyLocalApps{"openWithOnlyLocalApps", true};

// For catalog sets, JAR files and the timeout, the button sets other values than the defaults of the
// preferences.
static void defaultsButtonHit()
{
    // The braces copy the Pref objects, so these loops rely on set() storing the value under the
    // key of the setting and not in the object.
    for (const Pref<bool> &off : {Prefs::ignoreXMPThumbnails, readProtectedImages, Prefs::catalogFolderIcons,
             Prefs::catalogAllFolderIcons, Prefs::catalogBundleSizes, Prefs::catalogOpenMetaTags,
             Prefs::catalogJarIsZip, Prefs::catalogTypeCreator, Prefs::alwaysWriteSidecarXMP,
             canCloseMainWindow, Prefs::ignoreDiacritics, Prefs::forbidChanges, Prefs::exifWriteAllDates,
             Prefs::writeXMPintoRAW})
        off.set(false);
    for (const Pref<bool> &on : {Prefs::ignoreCatalogSets, Prefs::sortKeywords, Prefs::kiloIs1000,
             openWithOnlyLocalApps, Prefs::copySidecarFiles})
        on.set(true);
    // These numbers go back to the defaults they were declared with, so a changed default needs no
    // change here. The two loops above and the timeout below have their values written out.
    for (const Pref<int> &number :
        {Prefs::internalMovieXMP, Prefs::thumbnailQuality, Prefs::movieStillPercent, Prefs::textPreviewBytes})
        number.set(number.byDefault());
    Prefs::helperTimeOut.set(60);
    // Writes the file at once, without waiting for the window to hide.
    VXPrefsManager::singleton().savePrefs();
}

static QWidget *expertPane()
{
    using Row = SettingRow;
    // code that reads the setting ignores smaller values and uses the default
    constexpr int shortestTimeOut = 5;
    // A second Pref with the same key and default, so it stands for the same setting, but with a
    // range that starts at 5. The row below uses it, while defaultsButtonHit() sets the original.
    const Pref<int> timeOut(
        Prefs::helperTimeOut.key(), Prefs::helperTimeOut.byDefault(), {shortestTimeOut, INT_MAX});
    const SettingGroup cataloging = {Text::ExpertCatalogingGroup,
        {
            Row::checkBox(Text::ExpertOpenMeta, Prefs::catalogOpenMetaTags),
            Row::checkBox(Text::ExpertJarIsZip, Prefs::catalogJarIsZip),
            Row::checkBox(Text::ExpertFolderIcons, Prefs::catalogFolderIcons),
            Row::checkBox(Text::ExpertApplicationIcons, Prefs::catalogAllFolderIcons),
            Row::checkBox(Text::ExpertBundleSizes, Prefs::catalogBundleSizes),
            Row::checkBox(Text::ExpertTypeCreator, Prefs::catalogTypeCreator),
        }};
    const SettingGroup showing = {Text::ExpertShowingGroup,
        {
            Row::checkBox(Text::ExpertSortKeywords, Prefs::sortKeywords),
            Row::checkBox(Text::ExpertIgnoreDiacritics, Prefs::ignoreDiacritics),
            Row::checkBox(Text::ExpertKiloIs1000, Prefs::kiloIs1000).readAtStart(),
        }};
    // The setting for movie XMP is a number, which is why defaultsButtonHit() resets it among the
    // Pref<int> values, although its row is a checkbox.
    const SettingGroup previews = {Text::ExpertPreviewsGroup,
        {
            Row::percent(Text::ExpertThumbnailQuality, Prefs::thumbnailQuality),
            Row::percent(Text::ExpertMovieStill, Prefs::movieStillPercent),
            Row::number(Text::ExpertTextBytes, Prefs::textPreviewBytes, Text::BytesUnit),
            Row::checkBox(Text::ExpertIgnoreXMPThumbnails, Prefs::ignoreXMPThumbnails),
            Row::checkBox(Text::ExpertMovieXMP, Prefs::internalMovieXMP),
            Row::checkBox(Text::ExpertIgnoreCatalogSets, Prefs::ignoreCatalogSets),
            Row::number(Text::ExpertTimeOut, timeOut, Text::SecondsUnit),
        }};
    const SettingGroup files = {Text::ExpertFilesGroup,
        {
            Row::checkBox(Text::ExpertForbidChanges, Prefs::forbidChanges),
            Row::checkBox(Text::ExpertAlwaysSidecar, Prefs::alwaysWriteSidecarXMP),
            Row::checkBox(Text::ExpertXMPIntoRaw, Prefs::writeXMPintoRAW),
            Row::checkBox(Text::ExpertAllDates, Prefs::exifWriteAllDates),
            Row::checkBox(Text::ExpertCopySidecars, Prefs::copySidecarFiles),
        }};
    // The inner braces decide which groups stand together, whatever the order in which they were
    // built above: cataloging with files, and previews with showing.
    return settingsPane({{cataloging, files}, {previews, showing}});
}

TavExpertPrefsController::TavExpertPrefsController()
    : ToolWindow(keys)
{
    setWindowTitle(Text::ExpertSettingsTitle());
    letEscapeClose();
    QVBoxLayout *column = windowColumn(this);
    // The layout keeps the window at the size that its contents ask for, so people can't resize it
    // and it follows if the contents change.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(expertPane());
    column->addLayout(buttonLine({helpButton(HelpTopic::ExpertSettings)},
        {plainButton(
             Text::EditIgnoreLists.withEllipsis(), [this] { showIgnoreFilesAndFoldersSettingsWindow(); }),
            plainButton(Text::RestoreDefaults(), defaultsButtonHit)}));
}

void TavExpertPrefsController::showIgnoreFilesAndFoldersSettingsWindow()
{
    // The editor is kept after its first use and belongs to this window. Its open() decides
    // whether the lists must be read again.
    if (!m_ignoreLists)
        m_ignoreLists = new IgnoreListEditor(this);
    m_ignoreLists->open();
}

// Saves the settings now, because Glintwick reads them from their file.
void TavExpertPrefsController::hideEvent(QHideEvent *)
{
    // Qt hides a window when it closes, so closing leads here too.
    VXPrefsManager::singleton().savePrefs();
}
