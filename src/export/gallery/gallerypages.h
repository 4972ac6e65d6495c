#pragma once

#include "catalog/items/annotationselector.h"
#include "catalog/items/itemref.h"
#include "export/gallery/gallerytemplate.h"
#include "export/gallery/templatetext.h"

#include <QSize>
#include <functional>

class QImage;

// The choices from the web gallery dialog.
struct GallerySettings {
    GalleryTemplate design;
    QString name; // if empty, the name of the exported item
    QString description; // HTML, exactly as typed
    std::optional<AnnotationSelector> nameField, captionField;
    int sortMode = 0; // an index into galleryOrders()
    bool onlyPhotos = false;
    int mediaSize = 1024; // the longer side of the large pictures, in pixels
    QString xmpPreset; // the XML of the preset, whose values are written to all pictures
    std::function<QImage(const QImage &)> watermark; // draws on the large pictures; called on any thread
};

// An item on a page.
struct GalleryItem {
    ItemRef item;
    int number = 0; // starts at 1; the item's files are named after it
    QString folder; // the name of the item's folder in the gallery; null for files
    QSize thumbnail;

    bool isFolder() const { return !folder.isNull(); }
    QString folderUrl() const;
    QString thumbnailName() const { return QString("%1.thumb.JPG").arg(number); }
    QString pictureName() const { return QString("%1.JPG").arg(number); }
    QString pageName() const { return QString("%1.html").arg(number); }
};
using GalleryItems = std::vector<GalleryItem>;

// Fills in the pages of a gallery template and escapes all values. Can be used on any thread.
class GalleryPages {
public:
    enum class Problem { None, NoIndex, NoPlaceForItems };

    explicit GalleryPages(const GallerySettings &settings);
    Problem problem() const { return m_problem; }
    bool hasMediaPages() const { return m_hasMediaPages; }
    bool hasFolderPicture() const { return m_hasFolderPicture; }
    int thumbnailSize() const { return m_thumbnailSize; }

    struct Folder {
        QString name;
        QString parent; // null at the top of the gallery
    };
    QString index(const Folder &folder, const GalleryItems &items) const;
    QString media(const GalleryItems &items, size_t place) const;

private:
    friend struct GalleryTokens;

    QString rows(const GalleryItems &items) const;
    QString list(const TemplateText &text, const GalleryItems &items) const;
    QString filled(const TemplateText &text, const GalleryItem &item) const;

    const GallerySettings m_settings;
    IndexTemplate m_index;
    TemplateText m_media;
    bool m_hasMediaPages = false, m_hasFolderPicture = false;
    std::optional<int> m_columns;
    int m_thumbnailSize = 0;
    Problem m_problem = Problem::None;
};

inline constexpr int largestGalleryPicture = 8192;
// Returns the size that a template sets for large pictures, or 0 if people can choose it.
int mediaSizeOfTemplate(const GalleryTemplate &design);
