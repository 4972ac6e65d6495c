#pragma once

#include "cataloging/schedules/schedulelist.h"

#include <QDialog>

class QLineEdit;
class QPushButton;

// Asks how to log in to the server with the volume of a scheduled catalog. The password is stored only in the
// desktop's keyring.
class MountSheet : public QDialog {
public:
    MountSheet(const ScheduleRef &schedule, const QString &address, QWidget *parent);

private:
    void showStoredPassword();
    void validate();
    void autoMountSaveButtonPressed();
    void passwordWasStored(int error, const QString &address);

    const ScheduleRef m_schedule;
    QLineEdit *const m_address;
    QLineEdit *const m_userName;
    QLineEdit *const m_password;
    QPushButton *m_save = nullptr;
};

// Opens the dialog. If the server is unknown and the volume isn't mounted, asks people to mount it first.
void setupAutoMountInfo(const ScheduleRef &schedule, QWidget *parent);
