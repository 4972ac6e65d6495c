/*
 * Shows the options for cataloging in a modal dialog, either for one request or for the settings
 * that a catalog stores. Both functions build the same dialog from a heading, the shared option
 * controls and, for requests, a row with two checkboxes. They hand it a settings block, which is
 * written only after OK. Then the request may also become the defaults, while stored settings are
 * encoded and written to the catalog's database entry.
 */
#include "cataloging/windows/catalogingsettings.h"

#include "catalog/database/database.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/cataloglist.h"
#include "cataloging/windows/catalogingoptions.h"
#include "cataloging/windows/volumemenu.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/windowposition.h"
#include "controls/look/appearance.h"
#include "controls/look/itemicons.h"
#include "controls/settings/settingswindow.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "platform/volumes/volumes.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialog>
#include <QDir>
#include <QPushButton>

namespace {
using OptionsUse = CatalogingPreferencesController::Use;

class CatalogingSettings : public QDialog {
public:
    CatalogingSettings(OptionsUse use, QLayout *heading, const QList<QWidget *> &switches)
        : QDialog(windowToCover())
        , m_options(new CatalogingPreferencesController(use))
    {
        setWindowTitle(Text::CatalogingSettingsTitle());
        auto *buttons = new QDialogButtonBox;
        QPushButton *ok = addAcceptAndCancel(buttons, *this, Text::OK());

        QVBoxLayout *column = windowColumn(this);
        column->addLayout(heading);
        // The strut is invisible and keeps the column at least as wide as 84 digits in the current
        // font.
        column->addStrut(84 * fontMetrics().horizontalAdvance('0'));
        column->addWidget(m_options, 1);
        if (!switches.isEmpty()) {
            QLayout *line = buttonLine(switches, {});
            line->setSpacing(betweenColumns);
            column->addLayout(line);
        }
        column->addLayout(
            buttonLine({helpButton(HelpTopic::CatalogingSettings), m_options->makeToolsButton()}, {buttons}));
        ok->setFocus();
        resize(sizeHint());
    }

    // Canceling returns before the controls are written back, so the caller's block is unchanged
    // then.
    bool edit(catSettingsBlock &settings)
    {
        m_options->setupFromSettings(settings);
        if (exec() != Accepted)
            return false;
        m_options->saveToSettings(settings);
        return true;
    }

private:
    CatalogingPreferencesController *const m_options;
};

QLayout *headingOfRequest(const catSettingsBlock &request)
{
    // The icon of the volume is used only if a volume is found and the request covers its root. A
    // folder on a volume gets the plain folder icon.
    const std::optional<platform::Volume> volume = platform::volumeOf(request.sourcePath);
    const QIcon icon = volume && request.sourceIsVolumeRoot ? iconOfVolume(*volume)
                                                            : KVAppearance::singleton().plainFolder();
    // cleanPath() removes a slash at the end, so the name is taken from "/media/Photos" rather
    // than "/media/Photos/".
    return dialogHeading(icon, feGetItemName(QDir::cleanPath(request.sourcePath)),
        request.isUpdate ? Text::ChooseWhatUpdateRecords() : Text::ChooseWhatCatalogRecords());
}
}

bool catalogingSettings(catSettingsBlock &request)
{
    static const Pref<bool> savedAsDefaults{"saveCatPrefsAsDefaults", false};
    auto *eject = new QCheckBox(Text::EjectAfterwards());
    eject->setChecked(request.ejectAfterwards);
    eject->setEnabled(request.volumeInfo.ejectable);
    auto *asDefaults = new QCheckBox(Text::SaveAsDefaults());
    // The dialog lives until the function returns, so the checkboxes in its layout can still be
    // read after it has closed.
    CatalogingSettings dialog(request.isUpdate ? OptionsUse::Update : OptionsUse::NewCatalog,
        headingOfRequest(request), {eject, asDefaults});

    const bool isAccepted = dialog.edit(request);
    // Canceling and an unchecked box both store false, so old consent can't save this request as
    // defaults.
    savedAsDefaults.set(isAccepted && asDefaults->isChecked());
    // A disabled box can still be checked: with ejectAfterwards true and ejectable false, the
    // result must be false.
    if (isAccepted)
        request.ejectAfterwards = eject->isEnabled() && eject->isChecked();
    if (savedAsDefaults.get()) {
        // The defaults are saved before the notification, so observers that load them again get
        // the new values.
        saveCatSettingsToDefaults(request);
        Notifications::center().post(Notify::CatalogingDefaultsChanged);
    }
    return isAccepted;
}

void editSavedCatalogingPreferencesForCatalog(quint32 id)
{
    // The reference is kept to recognize the catalog after the dialog, when the same ID may belong
    // to another one.
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return;
    catSettingsBlock settings;
    getCatSettingsFromCatalog(id, settings);
    CatalogingSettings dialog(OptionsUse::StoredSettings,
        dialogHeading(
            iconForItem(*VextalItem::itemWithCatalog(id)), catalog->name(), Text::ChooseWhatUpdatesRecord()),
        {});
    if (!dialog.edit(settings))
        return;
    // While the dialog was open, the database may have been loaded again, which changes IDs.
    const Result error = CatalogList::singleton().find(id) == catalog
        ? dbStoreCatExtras(id, CatalogField::Settings, settings.encode())
        : Result(Result::NotFound);
    // The name comes from the reference, so the alert can name the catalog even if its ID no
    // longer leads to it.
    if (error)
        ioErrorNameRef(Text::ToSaveCatalog, error, catalog->name());
}
