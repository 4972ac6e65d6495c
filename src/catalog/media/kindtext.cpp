#include "catalog/media/kindtext.h"

#include "catalog/media/filekinds.h"
#include "catalog/media/media.texts.h"

#include <QHash>
#include <QMimeDatabase>

namespace {

// For the desktop, .otf is also a template, .ts a translation and .jpx a project. For us, they are media.
QMimeType typeOfFile(const QString &name)
{
    static constexpr std::pair<quint32, const char *> families[] = {
        {FileKind::Photo, "image/"}, {FileKind::Movie, "video/"}, {FileKind::Font, "font/"}};
    const QMimeDatabase desktop;
    const quint32 kinds = fileKinds(name);
    for (const auto &[family, prefix] : families) {
        if (!(kinds & family))
            continue;
        for (const QMimeType &type : desktop.mimeTypesForFileName(name)) {
            if (type.name().startsWith(QLatin1String(prefix)))
                return type;
        }
    }
    return desktop.mimeTypeForFile(name, QMimeDatabase::MatchExtension);
}

// The desktop's name for this kind of file.
QString desktopKind(const QString &name)
{
    const QMimeType type = typeOfFile(name);
    return type.isDefault() ? QString() : type.comment();
}

// Asking the desktop is slow and needs a lock. Every thread has its own cache, so that they don't wait for
// each other.
QString kindOfExtension(const QString &extension)
{
    thread_local QHash<QString, QString> kinds;
    auto known = kinds.constFind(extension);
    if (known == kinds.constEnd())
        known = kinds.insert(extension, desktopKind("file." + extension));
    return *known;
}

}

QStringView pathExtension(QStringView path)
{
    const qsizetype point = path.lastIndexOf(u'.');
    return point > path.lastIndexOf(u'/') + 1 ? path.sliced(point + 1) : QStringView();
}

QString VXWorkspaceCopyKindString(quint32 flags, quint32 creator, quint32 type, const QString &name)
{
    if (flags & ItemFlag::Alias)
        return Text::LinkKind();
    if (flags & ItemFlag::Folder)
        return Text::FolderKind();
    if (type == fileCode("auCD") && creator == fileCode("KVCD"))
        return Text::AudioTrackKind();
    if (fteIsSongSuffix(name))
        return Text::AudioFileKind();
    if (type == fileCode("APPL") || name.isEmpty())
        return {};
    // If there is no extension, the whole name shows the kind, as in Makefile or README.
    const QStringView extension = pathExtension(name);
    return extension.isEmpty() ? desktopKind(name) : kindOfExtension(extension.toString().toLower());
}
