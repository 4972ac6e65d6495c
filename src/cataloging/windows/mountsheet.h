#pragma once

#include "cataloging/schedules/schedulelist.h"

#include <QDialog>

class QLineEdit;
class QPushButton;

// How to log in to the server that has the volume of a schedule's catalogue. The password goes into the
// desktop's keyring, and stays nowhere else.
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

// Shows it, unless nothing is known of the server and the volume is not mounted either.
void setupAutoMountInfo(const ScheduleRef &schedule, QWidget *parent);
