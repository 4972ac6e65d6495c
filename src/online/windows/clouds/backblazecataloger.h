#pragma once

#include "online/clouds/backblaze.h"
#include "online/windows/clouds/cloudwindow.h"

class QLineEdit;
class QListWidget;
class QPushButton;

// Catalogs buckets of a Backblaze B2 account, and shows the progress of other work there.
class VXBackblazeB2Cataloger : public CloudWindow {
public:
    static constexpr Keys keys = {"backblazeFrame"};

    VXBackblazeB2Cataloger();

    void askForKey(const QString &why);

protected:
    void hideEvent(QHideEvent *event) override;

private:
    QWidget *connectPage();
    QWidget *bucketsPage();
    void loadKey();
    void connectAction();
    void showBuckets(const QList<BackblazeAccount::Bucket> &buckets);
    void catalogBucketAction();

    QList<BackblazeAccount::Bucket> m_buckets; // in the order of the rows
    QLineEdit *const m_keyID;
    QLineEdit *const m_key;
    QLabel *const m_status;
    QPushButton *m_connect;
    QListWidget *const m_list;
    QLabel *const m_keyNote;
    QPushButton *m_catalog;
    QWidget *const m_connectPage;
    QWidget *const m_bucketsPage;
};
