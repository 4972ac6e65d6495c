#include "core/base/log.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"

#include <QSet>

static bool isWordProcessing(const QString &name)
{
    static const QSet<QString> suffixes{"doc", "docx", "odt", "ott", "rtf"};
    return name.contains('.') && suffixes.contains(name.section('.', -1).toLower());
}

// The text and all else that an unchanged file had.
static bool takeOver(FileReading &reading)
{
    const std::initializer_list<quint32> fields{ItemField::TextExcerpt, ItemField::Exif};
    const TakenOver taken = reading.settings.regeneratePhotoThumbs
        ? catalogingQuickUpdate(reading, {}, fields)
        : catalogingQuickUpdate(reading, {BlockType::Thumbnail}, fields);
    return taken.block || reading.result.values.contains(ItemField::TextExcerpt);
}

ReaderAnswer miReadFileContents(FileReading &reading)
{
    constexpr quint32 usualLength = 256;
    if (!isWordProcessing(reading.name))
        return ReaderAnswer::NotTaken;
    if (takeOver(reading))
        return ReaderAnswer::Taken;
    if (reading.settings.logMediaPaths)
        debugLogCFString(reading.path, "Text Content", 0);
    reading.context.showFileName(reading.name);
    const quint32 length = reading.settings.textPreviewBytes;
    reading.result.addText(
        crashGuardGetTextPreview(reading.helper, reading.path, length ? length : usualLength));
    reading.context.showFileName({});
    return ReaderAnswer::NotTaken; // it may have a picture
}
