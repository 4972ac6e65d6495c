#pragma once

#include "core/text/textid.h"

#include <QString>

class QImage;

// Where an importer tells how far it is. The prompt may be none.
class VXImporterProgressProtocol {
public:
    virtual ~VXImporterProgressProtocol() = default;
    virtual void initProgress(const QString &title, TextID prompt, quint64 maxVal, TextID buttonText) = 0;
    virtual void setIndeterminate(bool indeterminate) = 0;
    virtual void setCaptionText(const QString &text) = 0;
    virtual void setProgressText(const QString &text) = 0;
    virtual void setProgressMax(quint64 maximum) = 0;
    virtual bool setProgressValue(quint64 value) = 0; // true: people want it to stop
    virtual void setProgressThumbnail(const QImage &) { }
    virtual void removeProgress() = 0;
};

// Turns the files of one foreign format into catalogues, on the main thread.
class VextalImporterProtocol {
public:
    virtual ~VextalImporterProtocol() = default;
    virtual QString translatedNameForMenu() const = 0;

    virtual bool canImportFile(const QString &path) const = 0; // by its name or type: nothing is read
    // 0: a catalogue was added. Anything else: not of this format, which is no reason for an alert, since the
    // next importer may know it. Ends with removeProgress().
    virtual qint64 importFile(
        const QString &path, quint32 targetFolderID, VXImporterProgressProtocol &progress) = 0;

    virtual bool canIgnoreInvisibleItems() const { return false; }
    virtual void setIgnoreInvisibles(bool) { }

    // For the panel in which people choose its files.
    virtual bool allowsMultipleSelection() const { return true; }
    virtual bool canChooseDirectories() const { return false; }
    virtual bool canChooseFiles() const { return true; }
    virtual QString defaultDirectory() const { return {}; }
};
