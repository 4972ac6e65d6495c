/*
 * Carries out what people want after an import: update or make a catalog, open the destination,
 * eject the device, close the window. The choices are kept in the settings, and the position in
 * the pop-up menu doubles as the AfterIngest value. controls() must come before run(), because it
 * restores that position from the settings. run() doesn't wait for a catalog update: the outcome
 * arrives later as a notification, is matched by m_catalogUpdated, and leads to the last imported
 * file.
 */
#include "mediatools/windows/ingestafterwards.h"

#include "catalog/entries/itemlookups.h"
#include "catalog/items/realitem.h"
#include "cataloging/cataloging.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/catalogchoice.h"
#include "controls/settings/settingswindow.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "mediatools/windows/ingest.texts.h"
#include "mediatools/windows/ingestcontrols.h"
#include "platform/desktop/desktop.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>

IngestAfterwards::IngestAfterwards(IngestSettings &settings, QWidget &window)
    : m_settings(settings)
    , m_window(window)
    , m_catalogs(new QComboBox)
    , m_chooseCatalog(plainButton(Text::Choose.withEllipsis(), [this] { chooseCatalog(); }))
    , m_showsInCatalog(checkBoxFor(settings, IngestChoice::ShowsInCatalog, Text::ShowLastFileInCatalog))
    , m_ejects(checkBoxFor(settings, IngestChoice::Ejects, Text::EjectAfterImport))
{
    // The order of the entries matters, because positions are cast to AfterIngest and back: 0
    // leaves catalogs alone, 1 is the separator, 2 updates a catalog, 3 catalogs the folder.
    m_catalogs->addItem(Text::LeaveCatalogs());
    m_catalogs->insertSeparator(1);
    m_catalogs->addItem(Text::UpdateACatalog());
    // Stays blank until setDestination() fills in the text for the folder.
    m_catalogs->addItem({});
    m_catalogs->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_catalogs->setAccessibleName(Text::AfterImport());
    m_catalogs->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_chooseCatalog->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // Qt sends this signal only when people pick an entry, not after setCurrentIndex(), so
    // controls() has to call choose() itself.
    connect(m_catalogs, &QComboBox::activated, this, [this](int place) { choose(AfterIngest(place)); });
    // Other catalogs can be updated in the meantime, so the outcome counts only for the catalog
    // that updateCatalog() has noted.
    Notifications::center().observe(Notify::CatalogingDone, this, [this](const CatalogingOutcome &outcome) {
        if (outcome.isUpdate && outcome.catalog == m_catalogUpdated)
            catalogWasUpdated(outcome.result);
    });
    // The noted ID belongs to the database that is about to be replaced, so the pending update is
    // forgotten.
    Notifications::center().observe(Notify::DatabaseWillLoad, this, [this] { m_catalogUpdated = 0; });
}

SettingGroup IngestAfterwards::controls()
{
    const int stored = m_settings.get(IngestChoice::Afterwards);
    // Any other stored number, such as 1 for the separator, falls back to entry 0.
    const bool isKnown = stored == int(AfterIngest::UpdateCatalog) || stored == int(AfterIngest::NewCatalog);
    m_catalogs->setCurrentIndex(isKnown ? stored : 0);
    choose(AfterIngest(m_catalogs->currentIndex()));
    return {Text::AfterImport,
        {
            {sideBySide({m_catalogs, m_chooseCatalog})},
            {m_showsInCatalog},
            {checkBoxFor(m_settings, IngestChoice::ShowsInFileManager, Text::OpenDestination)},
            {m_ejects},
            {checkBoxFor(m_settings, IngestChoice::ClosesWindow, Text::CloseAfterImport)},
        }};
}

void IngestAfterwards::setDestination(const QString &folder)
{
    m_destination = folder;
    m_catalogs->setItemText(int(AfterIngest::NewCatalog), Text::CatalogTheFolder(folder));
}

void IngestAfterwards::setCanEject(bool can)
{
    m_ejects->setEnabled(can);
}

static ItemRef catalogToUpdate(const IngestSettings &settings)
{
    const QString id = settings.get(IngestChoice::CatalogToUpdate);
    return id.isEmpty() ? nullptr : VextalItem::itemWithPersistentID(id);
}

void IngestAfterwards::choose(AfterIngest what)
{
    const bool updates = what == AfterIngest::UpdateCatalog;
    const ItemRef catalog = catalogToUpdate(m_settings);
    m_chooseCatalog->setVisible(updates);
    m_showsInCatalog->setEnabled(updates);
    m_catalogs->setItemText(int(AfterIngest::UpdateCatalog),
        catalog ? Text::UpdateTheCatalog(catalog->name()) : Text::UpdateACatalog());
    if (m_settings.get(IngestChoice::Afterwards) != int(what))
        m_settings.set(IngestChoice::Afterwards, int(what));
}

void IngestAfterwards::chooseCatalog()
{
    const auto chosen = ask<CatalogSelector>()->displayCatSelection(
        &m_window, {.canSelectFolders = false, .canSelectMultipleCatalogs = false});
    // If people cancel, the catalog chosen earlier stays in the settings.
    if (!chosen || chosen->isEmpty() || !chosen->first()->isCatalog())
        return;
    m_settings.set(IngestChoice::CatalogToUpdate, chosen->first()->persistentID());
    choose(AfterIngest::UpdateCatalog);
}

void IngestAfterwards::showCatalog()
{
    choose(AfterIngest(m_catalogs->currentIndex()));
}

void IngestAfterwards::run(
    const QString &lastFile, bool isComplete, const WaitingPeople &people, const std::function<void()> &eject)
{
    // Kept in a member, because the catalog update can end long after this method has returned.
    m_people = people;
    const auto what = AfterIngest(m_catalogs->currentIndex());
    if (what == AfterIngest::UpdateCatalog)
        updateCatalog(lastFile);
    if (what == AfterIngest::NewCatalog) {
        // Start later, because this may show a question and the window may be about to close.
        RunLoop::after(0, qApp, [folder = m_destination, people] {
            // Works with copies and has qApp as its context, so it still runs if this object is
            // gone by then.
            doCatalog(folder, 0, false, 0, {}, {}, people).ignore("people have been told");
        });
    }
    if (m_settings.get(IngestChoice::ShowsInFileManager))
        platform::openWithDesktop(m_destination);
    // An incomplete import gets this far, so its files are still cataloged and shown, but the
    // device stays connected and the window open.
    if (!isComplete)
        return;
    if (eject && m_settings.get(IngestChoice::Ejects))
        eject();
    if (m_settings.get(IngestChoice::ClosesWindow))
        m_window.close();
}

void IngestAfterwards::updateCatalog(const QString &lastFile)
{
    if (!catalogToUpdate(m_settings))
        chooseCatalog();
    // Look it up again, because people may have closed the chooser without a choice.
    const ItemRef catalog = catalogToUpdate(m_settings);
    if (!catalog)
        return;
    // Note the catalog before the update starts, or its outcome couldn't be matched if it came
    // during the call.
    m_catalogUpdated = catalog->catalogID();
    m_lastFile = lastFile;
    // An error returned here is reported right away.
    if (const Result error = caDoUpdate(m_catalogUpdated, true, false))
        catalogWasUpdated(error);
}

void IngestAfterwards::catalogWasUpdated(Result result)
{
    // Reset this first, so that another outcome for the same catalog isn't handled twice.
    const quint32 catalog = std::exchange(m_catalogUpdated, 0);
    const QString name = dbGetCatalogString(catalog, CatalogString::Name);
    // People who cancelled the update know about it and get no message.
    if (result != Result::Ok && result != Result::Cancelled)
        displayMessage(Text::CatalogWasNotUpdated(name));
    if (result != Result::Ok || !m_settings.get(IngestChoice::ShowsInCatalog))
        return;
    // The update has just added the file, so its item can be found only now, by its path.
    const quint32 item = dbFindCatItemByFinderPath(catalog, m_lastFile);
    if (item == noID)
        displayMessage(Text::NotFoundInUpdatedCatalog(m_lastFile, name));
    else if (m_people.stillWait())
        ask<ItemWindows>()->showItem(VextalItem::itemWithCatItem(catalog, item));
}
