#pragma once

#include "catalog/items/annotationselector.h"
#include "catalog/items/itemref.h"
#include "export/gallery/gallerytemplate.h"
#include "export/gallery/templatetext.h"

#include <QSize>
#include <functional>

class QImage;

// What people choose for a web gallery.
struct GallerySettings {
    GalleryTemplate design;
    QString name; // empty: that of what is exported
    QString description; // HTML, as people typed it
    std::optional<AnnotationSelector> nameField, captionField;
    int sortMode = 0; // a place in galleryOrders()
    bool onlyPhotos = false;
    int mediaSize = 1024; // the longer side of the large pictures
    QString xmpPreset; // the text of one; its values go into all pictures
    std::function<QImage(const QImage &)> watermark; // on the large ones; any thread
};

// An item on a page.
struct GalleryItem {
    ItemRef item;
    int number = 0; // from 1; its files are named by it
    QString folder; // the name of its own folder in the gallery; null for a file
    QSize thumbnail;

    bool isFolder() const { return !folder.isNull(); }
    QString folderUrl() const;
    QString thumbnailName() const { return QString("%1.thumb.JPG").arg(number); }
    QString pictureName() const { return QString("%1.JPG").arg(number); }
    QString pageName() const { return QString("%1.html").arg(number); }
};
using GalleryItems = std::vector<GalleryItem>;

// Makes the pages of a gallery from its template. All values are escaped. Any thread.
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
        QString parent; // null: the gallery itself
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
// The size of the large pictures that a template asks for; 0 when it leaves that to people.
int mediaSizeOfTemplate(const GalleryTemplate &design);
