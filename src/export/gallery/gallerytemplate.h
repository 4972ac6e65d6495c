#pragma once

#include "core/base/results.h"

#include <QStringList>

// What web galleries are made from: "index.html", perhaps "media.html" for a page of each file, the folder
// "assets", which every page gets a copy of, and "about" files for people who choose.
struct GalleryTemplate {
    QString title;
    // A file is taken from the first that has it. What our own templates share stands once, in the last.
    QStringList folders;

    QString page(const QString &name) const; // null when there is none
    QString pathOf(const QString &name) const; // the same
    QStringList assets() const; // names inside "assets", at any depth; links are left out
};

QList<GalleryTemplate> ownGalleryTemplates(); // the last two are the plain ones
QList<GalleryTemplate> galleryTemplatesOfPeople();

// Where people put theirs; they are folders whose names end like this.
inline constexpr char galleryTemplateSuffix[] = ".TavrolindWebGallery";
void createTemplateFolder();
bool isGalleryTemplate(const QString &path);
// Copies it there. One that has its name stays until the copy is whole.
Result installGalleryTemplate(const QString &path);
