#include "online/windows/clouds/backblazecataloger.h"

#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/base/runloop.h"
#include "online/clouds/clouds.texts.h"
#include "online/services/onlineprefs.h"
#include "online/windows/clouds/backblazeservice.h"
#include "online/windows/clouds/clouds.texts.h"

#include <QApplication>
#include <QHideEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>
#include <thread>

static const char bucketIcon[] = "DiskIconBackBlaze";

VXBackblazeB2Cataloger::VXBackblazeB2Cataloger()
    : CloudWindow(keys, BackblazeService::singleton())
    , m_keyID(new QLineEdit(Prefs::backblazeKeyID.get()))
    , m_key(new QLineEdit)
    , m_status(wrappingLabel())
    , m_list(new QListWidget)
    , m_keyNote(wrappingLabel())
    , m_connectPage(connectPage())
    , m_bucketsPage(bucketsPage())
{
    setWindowTitle(Text::Backblaze());
    addFirstPage(m_connectPage);
    addPage(m_bucketsPage);
    loadKey();
}

QWidget *VXBackblazeB2Cataloger::connectPage()
{
    m_key->setEchoMode(QLineEdit::Password);
    m_connect = plainButton(Text::Connect(), [this] { connectAction(); });
    m_connect->setDefault(true);
    for (QLineEdit *field : {m_keyID, m_key}) {
        field->setMinimumWidth(36 * fontMetrics().horizontalAdvance('0'));
        connect(field, &QLineEdit::returnPressed, m_connect, &QPushButton::click);
    }
    auto *page = new QWidget;
    QVBoxLayout *column = windowColumn(page);
    column->addLayout(dialogHeading(tintedIcon(bucketIcon), Text::Backblaze(), Text::ConnectBackblaze()));
    column->addWidget(settingsPane({{{{},
        {SettingRow::titled(Text::KeyID(), m_keyID), SettingRow::titled(Text::ApplicationKey(), m_key)}}}}));
    column->addWidget(smallPrint(Text::WhereKeysComeFrom()));
    column->addWidget(m_status);
    column->addStretch();
    column->addLayout(buttonLine({}, {m_connect}));
    return page;
}

QWidget *VXBackblazeB2Cataloger::bucketsPage()
{
    m_catalog = plainButton(Text::CatalogButton(), [this] { catalogBucketAction(); });
    auto *question = new QLabel(Text::ChooseBucket());
    question->setBuddy(m_list);
    m_list->setAccessibleName(Text::ChooseBucket());
    connect(m_list, &QListWidget::itemSelectionChanged, m_catalog,
        [this] { m_catalog->setEnabled(!m_list->selectedItems().isEmpty()); });
    connect(m_list, &QListWidget::itemActivated, this, [this] { catalogBucketAction(); });
    auto *page = new QWidget;
    QVBoxLayout *column = windowColumn(page);
    column->addWidget(question);
    column->addWidget(m_list);
    column->addWidget(m_keyNote);
    column->addLayout(buttonLine({}, {m_catalog}));
    return page;
}

// Loads the key on a worker thread, because the keyring may ask people to unlock it.
void VXBackblazeB2Cataloger::loadKey()
{
    if (m_keyID->text().isEmpty())
        return;
    std::thread([window = QPointer(this)] {
        const QString key = BackblazeAccount::storedKey();
        const auto fillIn = [=] {
            if (window && window->m_key->text().isEmpty())
                window->m_key->setText(key);
        };
        RunLoop::onMain(fillIn, false);
    }).detach();
}

void VXBackblazeB2Cataloger::askForKey(const QString &why)
{
    setFirstPage(m_connectPage);
    m_status->setText(why);
    m_connect->setEnabled(true);
    (m_keyID->text().isEmpty() ? m_keyID : m_key)->setFocus();
}

void VXBackblazeB2Cataloger::connectAction()
{
    const QString keyID = m_keyID->text().trimmed(), key = m_key->text().trimmed();
    if (keyID.isEmpty() || key.isEmpty()) {
        QApplication::beep();
        return askForKey(keyID.isEmpty() ? Text::EnterKeyID() : Text::EnterApplicationKey());
    }
    m_connect->setEnabled(false);
    m_status->setText(Text::Connecting.withEllipsis());
    BackblazeService::singleton().connect(
        keyID, key, [window = QPointer(this)](const auto &outcome, const auto &buckets) {
            if (window && outcome.isDone())
                window->showBuckets(buckets);
            else if (window)
                window->askForKey(outcome.isCancelled() ? QString() : outcome.text());
        });
    refreshProgress(); // before the list of running tasks opens
}

void VXBackblazeB2Cataloger::showBuckets(const QList<BackblazeAccount::Bucket> &buckets)
{
    m_connect->setEnabled(true);
    m_status->clear();
    m_buckets = buckets;
    m_list->clear();
    for (const BackblazeAccount::Bucket &bucket : buckets)
        m_list->addItem(new QListWidgetItem(tintedIcon(bucketIcon), bucket.name));
    m_list->setCurrentRow(0);
    m_catalog->setEnabled(!buckets.isEmpty());
    const bool lastsForNow = BackblazeService::singleton().account().isKeyOnlyKeptForNow();
    m_keyNote->setText(buckets.isEmpty() ? Text::NoBuckets() : Text::KeyOnlyForNow());
    m_keyNote->setVisible(buckets.isEmpty() || lastsForNow);
    setFirstPage(m_bucketsPage);
    m_list->setFocus();
}

void VXBackblazeB2Cataloger::catalogBucketAction()
{
    if (m_buckets.size() > m_list->currentRow() && m_list->currentRow() >= 0)
        BackblazeService::singleton().catalogBucket(m_buckets.at(m_list->currentRow()));
}

// People may want to use another key next time.
void VXBackblazeB2Cataloger::hideEvent(QHideEvent *event)
{
    CloudWindow::hideEvent(event);
    if (!event->spontaneous())
        setFirstPage(m_connectPage);
}
