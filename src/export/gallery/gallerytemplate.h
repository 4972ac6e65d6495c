#pragma once

#include "core/base/results.h"

#include <QStringList>

// The files a web gallery is made from: "index.html", optionally "media.html" for a page about each file, the
// folder "assets", which is copied next to every page, and "about" files that describe the template in the
// dialog.
struct GalleryTemplate {
    QString title;
    // Each file is taken from the first folder that has it. The last folder has the files our own templates
    // share.
    QStringList folders;

    QString page(const QString &name) const; // null if the template has no such page
    QString pathOf(const QString &name) const; // null if the template has no such file
    QStringList assets() const; // paths relative to "assets", including subfolders but not symbolic links
};

QList<GalleryTemplate> ownGalleryTemplates(); // the two plain templates come last
QList<GalleryTemplate> galleryTemplatesOfPeople();

// People's own templates are folders with this suffix.
inline constexpr char galleryTemplateSuffix[] = ".TavrolindWebGallery";
void createTemplateFolder();
bool isGalleryTemplate(const QString &path);
// Copies a template to the folder for people's own templates. An existing template of the same name is
// replaced only after the copy is complete.
Result installGalleryTemplate(const QString &path);
