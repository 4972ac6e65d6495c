#pragma once

#include "support/printers.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QProcess>
#include <QTemporaryDir>
#include <optional>

// A login session with its own home folder and D-Bus. It starts the real program and calls it like a script.
class Session : public QObject {
    Q_OBJECT
public:
    Session();
    ~Session() override;

    QString path(const QString &name) const { return m_home.filePath(name); }
    QString databaseFolder() const { return path("data/Tavrolind/Tavrolind Database"); }
    QString makeFolder(const QString &name, const QStringList &files) const; // each contains its own name
    static QString programPath();
    QProcessEnvironment environment() const;

    void start(const QStringList &arguments = {}, bool waitForDatabase = true); // unattended
    int runToEnd(const QString &program, const QStringList &arguments, QByteArray *output = nullptr,
        const QProcessEnvironment &changes = {}) const;
    void signalProgram(int signal);
    int waitForEnd(); // the exit status; -1 if it crashed or doesn't quit
    bool hasEnded() const { return m_program.state() == QProcess::NotRunning; }
    QList<qint64> processes() const; // the program's and those of all it started, even if orphaned

    QDBusPendingCall ask(const QString &method, const QVariantList &arguments = {}) const;
    static QVariant answer(QDBusPendingCall call); // the name of the error if there was one
    QVariant call(const QString &method, const QVariantList &arguments = {}) const
    {
        return answer(ask(method, arguments));
    }
    QVariant get(const QString &property) const;
    QVariant set(const QString &property, const QVariant &value) const;
    QStringList elements(const QString &id, const QString &key, uint first = 0, uint count = 1000) const;
    QStringList names(const QStringList &ids) const; // sorted
    QVariantList nextSignal(const QString &name); // waits for it
    std::optional<QVariantList> heardSignal(const QString &name); // the same without waiting
    QString catalog(const QString &folder); // waits until it is done; returns the catalog's unique ID

private Q_SLOTS:
    void hear(const QDBusMessage &signal) { m_heard << signal; }

private:
    QTemporaryDir m_home;
    QProcess m_daemon;
    QProcess m_program;
    QDBusConnection m_bus;
    QList<QDBusMessage> m_heard;
};

bool eventually(const std::function<bool()> &condition);
