#pragma once

#include "metadata/readers/readerresult.h"

class crashGuardBlock;

// What people want of their files: the part of the cataloguing settings that readers ask for.
struct ReaderSettings {
    bool photoMeta = true;
    quint32 photoThumbSize = 128; // longest side in pixels
    bool videoMeta = true;
    quint32 videoThumbSize = 128;
    quint32 videoContactSheet = 0; // 1: four frames in place of one
    bool audioMeta = true;
    quint32 audioPreviewSeconds = 0;
    bool textPreviews = false;
    quint32 textPreviewBytes = 256;
    bool fonts = false;
    QStringList quickLookSuffixes; // ends of names of further documents that have a picture
    QStringList textFileSuffixes; // the same of further files of plain text
    bool sniffUnknownSuffixes = false; // looks into files whose names tell nothing
    bool regeneratePhotoThumbs = false; // while updating, also of unchanged files
    bool regenerateVideoThumbs = false;
    bool logMediaPaths = false;

    bool audioPreview() const { return audioMeta && audioPreviewSeconds > 0; }
    bool readsMedia() const { return photoMeta || videoMeta || audioMeta; }
    bool sniffs() const { return sniffUnknownSuffixes && readsMedia(); }
    void stopReadingMedia() // when nothing can be stored any more
    {
        photoMeta = videoMeta = textPreviews = fonts = sniffUnknownSuffixes = false;
        audioPreviewSeconds = 0;
    }
};

// What the readers need of the cataloguing engine. Several threads ask at once.
class ReaderContext {
public:
    virtual ~ReaderContext() = default;
    virtual bool userDidCancel() const = 0;
    virtual void showFileName(const QString &name) = 0; // empty: none is being read
    virtual void showPicture(const QByteArray &jpeg) = 0;
    // The catalogue that is being updated; null when a new one is made.
    virtual const ItemData *previousVersion() const = 0;
    virtual QString catalogedFolder() const { return {}; } // null: the files are in none
};

// A file as the scan comes upon it.
struct MediaFile {
    QString path;
    QString name; // as the catalogue will have it
    ItemRecord record;
    quint32 previousItem = 0; // its ID in the previous version; 0: new, or changed since
    bool wantsIcon = false; // the file manager's, when no reader takes the file
    // Only the date of creation is another, as after all files went to a new disk, or where a list told none.
    // So the file is read, and what the catalogue alone knows joins that.
    bool mayBeCopy = false;
    quint32 formerItem = 0; // its ID there even if it has changed since; 0: new
};

// One file on its way through the readers, on a thread that has a helper for it alone.
struct FileReading : MediaFile {
    ReaderSettings settings;
    ReaderContext &context;
    crashGuardBlock &helper;
    ReaderResult result; // of this reading alone: what an update keeps is joined with it afterwards
};
