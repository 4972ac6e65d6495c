#pragma once

#include "importers/request/importrequest.h"

#include <span>

// The files of other cataloguing tools. A format is a row in importformats.cpp and a function that reads a
// file of it. VXImportManager has everything else: threads, panels, Stop, saving and messages.

// What tells the format of a file, looked up once for all formats.
struct ImportCandidate {
    ImportCandidate(const QString &path); // not explicit: a path will do

    QString suffix;
    quint32 type = 0, creator = 0;
    QByteArray beginning; // only of a file without type and creator
};

struct ImportFormat {
    enum class Choice { OneFile, Files, Folders };
    struct Codes {
        quint32 type, creator; // as fileCode()
    };

    TextID name; // in the menu of formats; none: only for files that are opened or dropped
    TextID title; // of its progress
    Choice choice = Choice::Files; // in the panel for its files
    const char *folder = nullptr; // where the panel begins, if there is such a folder

    // By any of these a file may be of this format. Without one, people have to choose the format.
    QStringList suffixes = {}; // "xml"
    std::vector<Codes> codes = {};
    bool (*knowsBeginning)(QByteArrayView bytes) = nullptr; // as an ImportCandidate has them

    bool canIgnoreInvisible = false;
    ReadForeignFile read = nullptr;

    bool mayRead(const ImportCandidate &file) const; // whether it is worth a try
};

// In the order of the menu, in which they are tried too; a group ends where the menu has a line.
std::span<const std::vector<ImportFormat>> importFormats();
