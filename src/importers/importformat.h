#pragma once

#include "importers/request/importrequest.h"

#include <span>

// Files of other cataloging tools. A format is a row in importformats.cpp and a function that reads such a
// file. VXImportManager does everything else: threads, panels, Stop, saving and messages.

// The properties that identify a file's format, read only once for all formats.
struct ImportCandidate {
    ImportCandidate(const QString &path); // not explicit, so that callers can pass a path

    QString suffix;
    quint32 type = 0, creator = 0;
    QByteArray beginning; // only for files without type and creator
};

struct ImportFormat {
    enum class Choice { OneFile, Files, Folders };
    struct Codes {
        quint32 type, creator; // as fileCode()
    };

    TextID name; // shown in the menu of formats; empty for formats that people can only open or drop
    TextID title; // title of the progress panel
    Choice choice = Choice::Files; // what people can choose in the file panel
    const char *folder = nullptr; // where the file panel starts, if this folder exists

    // A file may have this format if any of these match. If none are given, people have to choose the format.
    QStringList suffixes = {}; // such as "xml"
    std::vector<Codes> codes = {};
    bool (*knowsBeginning)(QByteArrayView bytes) = nullptr; // gets ImportCandidate::beginning

    bool canIgnoreInvisible = false;
    ReadForeignFile read = nullptr;
    ListEdition (*editionOf)(const QString &path) = nullptr; // reads only the beginning of the file

    bool mayRead(const ImportCandidate &file) const; // whether to try this format
};

// In menu order, which is also the order in which formats are tried. The menu has a separator between groups.
std::span<const std::vector<ImportFormat>> importFormats();
