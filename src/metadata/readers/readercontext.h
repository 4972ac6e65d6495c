#pragma once

#include "metadata/readers/readerresult.h"

class crashGuardBlock;

// The cataloging settings that the readers need.
struct ReaderSettings {
    bool photoMeta = true;
    quint32 photoThumbSize = 128; // longer side in pixels
    bool videoMeta = true;
    quint32 videoThumbSize = 128;
    quint32 videoContactSheet = 0; // 1: four frames instead of one
    bool audioMeta = true;
    quint32 audioPreviewSeconds = 0;
    bool textPreviews = false;
    quint32 textPreviewBytes = 256;
    bool fonts = false;
    QStringList quickLookSuffixes; // suffixes of further documents that have a preview picture
    QStringList textFileSuffixes; // suffixes of further plain text files
    bool sniffUnknownSuffixes = false; // checks the content of files with unknown suffixes
    bool regeneratePhotoThumbs = false; // during an update, also for unchanged files
    bool regenerateVideoThumbs = false;
    bool logMediaPaths = false;

    bool audioPreview() const { return audioMeta && audioPreviewSeconds > 0; }
    bool readsMedia() const { return photoMeta || videoMeta || audioMeta; }
    bool sniffs() const { return sniffUnknownSuffixes && readsMedia(); }
    void stopReadingMedia() // call this when nothing more can be stored
    {
        photoMeta = videoMeta = textPreviews = fonts = sniffUnknownSuffixes = false;
        audioPreviewSeconds = 0;
    }
};

// What the readers need from the cataloging engine. Several threads call these functions at the same time.
class ReaderContext {
public:
    virtual ~ReaderContext() = default;
    virtual bool userDidCancel() const = 0;
    virtual void showFileName(const QString &name) = 0; // empty if no file is being read
    virtual void showPicture(const QByteArray &jpeg) = 0;
    // The catalog that is being updated; null for a new one.
    virtual const ItemData *previousVersion() const = 0;
    // Whether it was made from a list of another program, so that it can have texts that no file has.
    virtual bool previousWasFromList() const { return false; }
    // Null if the files don't belong to a cataloged folder.
    virtual QString catalogedFolder() const { return {}; }
};

// A file as the scan finds it.
struct MediaFile {
    QString path;
    QString name; // its name in the catalog
    ItemRecord record;
    // ID in the previous version of the catalog; 0 if the file is new or has changed.
    quint32 previousItem = 0;
    bool wantsIcon = false; // use the file manager's icon if no reader takes the file
    // Only the creation date differs, for example after all files were copied to a new disk. So the file is
    // read again, and data that exists only in the catalog is kept.
    bool mayBeCopy = false;
    quint32 formerItem = 0; // ID in the previous version, even if the file has changed since; 0 if it is new
};

// A file that the readers are processing, on a thread that has its own helper.
struct FileReading : MediaFile {
    ReaderSettings settings;
    ReaderContext &context;
    crashGuardBlock &helper;
    ReaderResult result; // only what is read now; an update merges it with older data afterwards
};
