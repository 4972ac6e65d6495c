#pragma once

#include "catalog/database/database.h"
#include "catalog/storage/catalogfolders.h"
#include "samplecatalog.h"

// A small database folder, and the program that has it open. Meanwhile anything can be done to its files.
class TestDatabase {
public:
    TestDatabase();
    ~TestDatabase();

    QString path(const QString &name = {}) const;
    // A catalogue file of another program, with one file "readme.txt" in it. Folders are made when missing.
    void make(const QString &name) const;
    void makeFolder(const QString &name) const;
    void open(); // waits until it is loaded
    void quit(); // as at the program's end
    void sync() const; // every folder once, until the background has finished too

    // "folder/file #ID" of everything in the lists, sorted.
    QStringList contents() const;
    quint32 id(const QString &name) const; // of the catalogue with that file; 0 when there is none

    std::unique_ptr<VXCoreDatabase> database;

private:
    QTemporaryDir m_disk;
};

// Counts what is announced while it lives: "6 cCAT 3".
class Announcements {
public:
    Announcements();
    QStringList taken(); // since the last question

private:
    QObject m_observer;
    QStringList m_heard;
};
