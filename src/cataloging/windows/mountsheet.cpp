/*
 * Lets people enter the address, user name and password for mounting a catalog's server
 * automatically. setupAutoMountInfo() finds an address to start with and runs the dialog. The
 * password is loaded and stored through the keyring on separate threads, which hand their results
 * back to the main thread. Once it is stored, passwordWasStored() writes the address to the
 * catalog and then the user name to the schedule. The dialog may be gone when a thread finishes,
 * so the callbacks check a QPointer first.
 */
#include "cataloging/windows/mountsheet.h"

#include "catalog/database/database.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "cataloging/schedules/autoupdateengine.h"
#include "cataloging/volumes/knownservers.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/windows/schedules.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/itemicons.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/text/common.texts.h"
#include "platform/desktop/passwords.h"
#include "platform/volumes/volumes.h"

#include <QFormLayout>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <thread>

// User name and password are cut from the address, since they have fields of their own and the
// password belongs in the keyring.
static QString withoutUser(const QString &address)
{
    return QUrl(address).toString(QUrl::FullyEncoded | QUrl::RemoveUserInfo);
}

MountSheet::MountSheet(const ScheduleRef &schedule, const QString &address, QWidget *parent)
    : QDialog(parent)
    , m_schedule(schedule)
    , m_address(new QLineEdit(withoutUser(address)))
    , m_userName(new QLineEdit(schedule->autoMountUserName))
    , m_password(new QLineEdit)
{
    setWindowTitle(Text::AutomaticMounting());
    // The schedule's user name has priority. The fallback must read the original address, because
    // the text in the field has already lost its user.
    if (m_userName->text().isEmpty())
        m_userName->setText(QUrl(address).userName());
    m_password->setEchoMode(QLineEdit::Password);

    QFormLayout *form = windowForm();
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    form->addRow(Text::ServerAddress.withColon(), m_address);
    form->addRow(Text::ServerUserName.withColon(), m_userName);
    form->addRow(Text::ServerPassword.withColon(), m_password);

    auto *buttons = new QDialogButtonBox;
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    m_save = addDialogButton(buttons, Text::Save, QDialogButtonBox::AcceptRole);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // Save doesn't accept the dialog directly: it stays open until everything is stored, so people
    // can correct their entries after an error.
    connect(buttons, &QDialogButtonBox::accepted, this, &MountSheet::autoMountSaveButtonPressed);

    const quint32 catalog = catalogOf(*schedule);
    QVBoxLayout *column = windowColumn(this);
    column->addLayout(dialogHeading(iconForItem(*VextalItem::itemWithCatalog(catalog)),
        dbGetCatalogString(catalog, CatalogString::Name), Text::MountingExplanation()));
    column->addLayout(form);
    column->addWidget(buttons);
    resize(60 * fontMetrics().horizontalAdvance('0'), sizeHint().height());

    for (QLineEdit *field : {m_address, m_userName, m_password})
        connect(field, &QLineEdit::textChanged, this, &MountSheet::validate);
    // The fields were filled before the connections existed, so the button's first state must be
    // set here. A password that arrives later triggers validate() through its change.
    validate();
    showStoredPassword();
}

void MountSheet::showStoredPassword()
{
    const auto show = [sheet = QPointer(this)](const QString &password) {
        // A password that people have begun to type isn't replaced by the stored one, however late
        // that arrives.
        if (sheet && !sheet->m_password->isModified())
            sheet->m_password->setText(password);
    };
    // The texts are copied here on the main thread, because widgets mustn't be used from another
    // one.
    std::thread([show, address = m_address->text(), user = m_userName->text()] {
        const QString password = platform::securityLoadPasswordFromKeychain(address, user);
        RunLoop::onMain([=] { show(password); }, false);
    }).detach();
}

void MountSheet::validate()
{
    // Spaces around the address don't count: " nas " has 3 characters and keeps Save disabled.
    constexpr int shortestAddress = 4;
    m_save->setEnabled(m_address->text().trimmed().size() >= shortestAddress && !m_userName->text().isEmpty()
        && !m_password->text().isEmpty());
}

void MountSheet::autoMountSaveButtonPressed()
{
    // The address is normalized before it is used as the key in the keyring and as the catalog's
    // mount information, so both get the same text.
    const QString address = withoutUser(fileServerAddress(m_address->text().trimmed()));
    if (address.isEmpty()) {
        displayMessageAndInformation(Text::NoServerAddress(), Text::ServerAddressAdvice());
        return m_address->setFocus();
    }
    setEnabled(false); // the keyring may ask people to unlock it
    const auto stored = [sheet = QPointer(this), address](int error) {
        if (sheet)
            sheet->passwordWasStored(error, address);
    };
    std::thread([stored, address, user = m_userName->text(), password = m_password->text()] {
        const int error = platform::securityStorePasswordInKeychain(address, user, password);
        RunLoop::onMain([=] { stored(error); }, false);
    }).detach();
}

// Runs on the main thread after the attempt to store the password. An error before the end leaves
// the dialog open, enabled and with its entries.
void MountSheet::passwordWasStored(int error, const QString &address)
{
    setEnabled(true);
    if (error) {
        TavLog(formatText("autoMountSaveButtonPressed failed: %i", {error}));
        // ENOSYS is reported as a missing keyring. Other errors get their general text.
        displayMessageAndInformation(
            Text::PasswordNotStored(), error == ENOSYS ? Text::NoKeyring() : resultText(error));
        return;
    }
    // Events were handled while the thread ran, so the schedule may have been removed. m_schedule
    // still refers to it then, but the list no longer contains it.
    ScheduleList &list = KVAutoUpdateCatalogEngine::instance()->list();
    if (!list.contains(m_schedule))
        return reject(); // its catalog is gone
    const quint32 catalog = catalogOf(*m_schedule);
    // If the address can't be written, the schedule keeps its old user name.
    if (const Result failure = dbSetCatalogString(catalog, CatalogString::MountInformation, address)) {
        ioErrorNameRef(Text::ToSaveCatalog, failure, dbGetCatalogString(catalog, CatalogString::Name));
        return;
    }
    rememberServer(address);
    m_schedule->autoMountUserName = m_userName->text();
    // The list is told after the schedule has its new user name, so that this change is included.
    list.setSchedulesAreChanged();
    accept();
}

// Prefers the address stored with the catalog. Without one, the volume must be mounted now, so
// that its address can be taken from there.
void setupAutoMountInfo(const ScheduleRef &schedule, QWidget *parent)
{
    const quint32 catalog = catalogOf(*schedule);
    QString address = mountAddressOfCatalog(catalog);
    if (address.isNull()) {
        const QString path = soCheckForVolume(catalog);
        if (path.isNull()) {
            displayMessage(Text::MountVolumeFirst());
            return;
        }
        const std::optional<platform::Volume> volume = platform::volumeOf(path);
        // If no volume is found for the path, the dialog still opens, with an empty address to
        // fill in.
        address = volume ? fileServerAddress(volume->remountUrl) : QString();
    }
    MountSheet(schedule, address, parent).exec();
}
