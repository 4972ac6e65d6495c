/*
 * Decides by experiment whether a volume takes a name: only if the name has doubtful characters, a
 * hidden trial file with these characters is created beside the path, and the replaced name is
 * returned if that fails.
 */
#include "platform/files/acceptednames.h"

#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"

namespace platform {

static bool canCreate(const QByteArray &path)
{
    const UnfinishedFile trial(path);
    int file;
    if (createFile(path, 0600, &file) != 0)
        return false;
    fileLayer().close(file);
    fileLayer().remove(path.constData());
    return true;
}

QByteArray acceptedPath(const QByteArray &path)
{
    QByteArray usual = path, doubtful;
    const auto replace = [&](char &c) {
        if (!doubtful.contains(c))
            doubtful += c;
        c = c == ':' ? ';' : '-';
    };
    for (qsizetype i = path.lastIndexOf('/') + 1; i < path.size(); ++i) {
        const char c = path[i];
        const bool isLast = i == path.size() - 1;
        // A dot or space is doubtful only at the end, so "a:b." would become "a;b-".
        if (uchar(c) < ' ' || QByteArrayView("\"*:<>?\\|").contains(c) || (isLast && (c == '.' || c == ' ')))
            replace(usual[i]);
    }
    return doubtful.isEmpty() || canCreate(hiddenNameBeside(folderOf(path) + '/') + doubtful) ? path : usual;
}
}
