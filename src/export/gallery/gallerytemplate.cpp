/*
 * Finds the templates for web galleries and looks up their files. A template is a title with an
 * ordered list of folders, and pathOf() searches them in that order, so a file in an earlier
 * folder hides its namesake in a later one. Built-in templates combine several resource folders,
 * while people's own have a single folder on disk. installGalleryTemplate() copies into the same
 * folder that galleryTemplatesOfPeople() lists.
 */
#include "export/gallery/gallerytemplate.h"

#include "core/base/datafolders.h"
#include "core/files/foldercopy.h"
#include "export/gallery/gallery.texts.h"

#include <QDirIterator>

// Registers the compiled-in resources, which the linker can otherwise drop from a static library.
// The macro must be used outside any namespace; repeated calls do no harm.
static void loadOwnTemplates()
{
    Q_INIT_RESOURCE(galleries);
}

QString GalleryTemplate::pathOf(const QString &name) const
{
    for (const QString &folder : folders) {
        // Ignore symbolic links. In a template from someone else, they could publish private files.
        if (const QFileInfo file(folder + '/' + name); file.exists() && !file.isSymLink())
            return file.filePath();
    }
    return {};
}

QString GalleryTemplate::page(const QString &name) const
{
    const QString path = pathOf(name);
    QFile file(path);
    return !path.isNull() && file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QStringList GalleryTemplate::assets() const
{
    QStringList names;
    for (const QString &folder : folders) {
        const QString assets = folder + "/assets/";
        // NoSymLinks below filters the entries that are found, not the starting folder, so that
        // one is checked here.
        if (QFileInfo(folder + "/assets").isSymLink())
            continue;
        QDirIterator files(
            assets, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDirIterator::Subdirectories);
        while (files.hasNext())
            names << files.next().mid(assets.size());
    }
    // If two folders have the same relative path, it is listed once, and pathOf() picks the file
    // of the earlier folder.
    names.removeDuplicates();
    return names;
}

QList<GalleryTemplate> ownGalleryTemplates()
{
    loadOwnTemplates();
    struct Design {
        TextID title;
        const char *folder;
        std::initializer_list<const char *> further; // folders with files that this template shares
    };
    static const Design designs[] = {
        {Text::LucidWithSlideshow, "lucid", {"slideshow"}},
        {Text::LucidWithDetails, "lucid-details", {"lucid", "details"}},
        {Text::DarkLucidWithSlideshow, "dark-lucid", {"lucid", "slideshow"}},
        {Text::BlueCards, "blue-cards", {"slideshow"}},
        {Text::BlueCardsWithDetails, "blue-cards-details", {"blue-cards", "details"}},
        {Text::GreenFluid, "green-fluid", {"slideshow"}},
        {Text::Concertina, "concertina", {"slideshow"}},
        {Text::CremeRoundedCards, "creme-rounded-cards", {"slideshow"}},
        {Text::Drawingboard, "drawingboard", {"slideshow"}},
        {Text::DefaultDesign, "default", {"details"}},
        {Text::Sunset, "sunset", {"slideshow"}},
    };
    const QString root = ":/galleries/";
    QList<GalleryTemplate> templates;
    for (const Design &design : designs) {
        QStringList folders = {root + design.folder};
        for (const char *folder : design.further)
            folders << root + folder;
        // For "lucid-details" the order is lucid-details, lucid, details, shared.
        templates << GalleryTemplate{design.title(), folders << root + "shared"};
    }
    return templates;
}

bool isGalleryTemplate(const QString &path)
{
    // Without cleanPath(), a trailing slash would hide the suffix.
    return QDir::cleanPath(path).endsWith(QLatin1StringView(galleryTemplateSuffix), Qt::CaseInsensitive);
}

QList<GalleryTemplate> galleryTemplatesOfPeople()
{
    QList<GalleryTemplate> templates;
    for (const QFileInfo &folder :
        QDir(copyTemplateFolderPath()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        // Only the last suffix is cut off, so "My.Site.TavrolindWebGallery" gets the title
        // "My.Site".
        if (isGalleryTemplate(folder.fileName()))
            templates << GalleryTemplate{folder.completeBaseName(), {folder.filePath()}};
    }
    return templates;
}

void createTemplateFolder()
{
    if (const QString folder = copyTemplateFolderPath(); !folder.isNull())
        QDir().mkpath(folder);
}

Result installGalleryTemplate(const QString &path)
{
    // For a path with a trailing slash, fileName() would be empty and the target would be the
    // whole folder of templates.
    return feReplaceFolder(
        path, copyTemplateFolderPath() + '/' + QFileInfo(QDir::cleanPath(path)).fileName());
}
