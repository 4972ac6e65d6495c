#include "catalog/records/metadatachange.h"

bool MetadataChange::isEmpty() const
{
    return texts.isEmpty() && keywords.isEmpty() && people.isEmpty() && albums.isEmpty()
        && annotations.isEmpty() && !rating && !label && !dateCreated && !captureDate && exifTexts.isEmpty()
        && !lens && !position && !removesPosition && turn == Turn::None;
}
