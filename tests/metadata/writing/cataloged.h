/*
 * Reads a photo the way cataloging does and decodes the result, so that tests can compare what was
 * written with what is found; records that are missing become empty ones.
 */
#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/metadatafields.h"
#include "metadata/images/photostage.h"

// The values that cataloging finds in a photo.
struct Cataloged {
    explicit Cataloged(const QString &path)
    {
        cgSimpleParam param;
        param.kind = cgSimpleParam::Photo;
        param.wantMetadata = true;
        cgSimpleResult result;
        trThumbGetPhotoThumbAndMetaData(path, param, &result);
        iptc = iptcFullData::decode(result.compressedIPTCData).value_or(iptcFullData());
        exif = exifDataRecord::decode(result.compressedEXIFData).value_or(exifDataRecord());
        // Kept undecoded as well, because text() looks up its fields in these bytes.
        packed = result.compressedIPTCData;
        details = result.itemExtrasFDA;
    }
    // Fields with a detail are found in the item details, others by their IPTC code. A text that
    // isn't found is empty.
    QString text(const MetadataField &field) const
    {
        if (field.detail)
            return details.text(*field.detail);
        QString text;
        return iptcGetText(packed, IptcText::Code(field.code), &text) == 0 ? text : QString();
    }

    iptcFullData iptc;
    exifDataRecord exif;
    QByteArray packed;
    ItemDetails details;
};
