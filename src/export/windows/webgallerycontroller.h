#pragma once

#include "core/base/latestjob.h"
#include "export/gallery/webgallery.h"

#include <QDialog>

class KVTextField;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

// Asks for the template and settings of a web gallery. The preset editors remain usable while it's open.
class VXWebGalleryController : public QDialog {
public:
    VXWebGalleryController(const ItemList &containers, QWidget *parent);

    // Returns the choices, and saves them for the next time. Empty if the XMP preset can't be read.
    std::optional<GallerySettings> startExport() const;
    bool opensInBrowser() const;

private:
    void setupTemplates();
    const GalleryTemplate &chosenTemplate() const;
    void newTemplateSelected();
    void showDescription(const GalleryTemplate &design);
    void setupXMPPresetsMenu();
    void setupWatermarkPresetsMenu();
    void setupFieldSelectorMenus();
    void setupSortMenu();
    QWidget *templatePane();
    QWidget *pagesPane();

    QList<GalleryTemplate> m_templates; // in the order of the menu
    QComboBox *m_template, *m_nameField, *m_captionField, *m_sortMode, *m_xmpPreset, *m_watermark;
    QLabel *m_picture, *m_description;
    QLineEdit *m_galleryName, *m_mediaSize;
    KVTextField *m_galleryDescription;
    QCheckBox *m_onlyPhotos, *m_opensInBrowser;
    LatestJob m_reader;
};
