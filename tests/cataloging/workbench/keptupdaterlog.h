/*
 * Collects the updater's log lines in a list that the caller owns and must keep alive.
 */
#pragma once

#include "cataloging/request/updaterlog.h"

#include <QStringList>

struct KeptUpdaterLog : UpdaterLog {
    explicit KeptUpdaterLog(QStringList &lines)
        : lines(lines)
    {
    }
    void addUpdaterLogEntry(const QString &line) override { lines << line; }

    QStringList &lines;
};
