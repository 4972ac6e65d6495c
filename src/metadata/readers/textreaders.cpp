#include "metadata/client/helperclient.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/readers/mediareader.h"
#include "metadata/readers/readers.h"

static bool hasExcerptOrThumbnail(const ReaderResult &known)
{
    return known.values.contains(ItemField::TextExcerpt) || known.hasThumbnail();
}

static ReaderAnswer miReadFileContents(FileReading &reading)
{
    const quint32 length = reading.settings.textPreviewBytes;
    reading.result.addText(crashGuardGetTextPreview(
        reading.helper, reading.path, length ? length : quint32(Prefs::textPreviewBytes.byDefault())));
    return ReaderAnswer::NotTaken; // it may have a picture
}

std::vector<MediaReader> textReaders()
{
    return {
        {.step = ReaderStep::Text,
            .label = "Text Content",
            .suffixes = {".doc", ".docx", ".odt", ".ott", ".rtf"},
            .isKnown = hasExcerptOrThumbnail,
            .read = miReadFileContents},
    };
}
