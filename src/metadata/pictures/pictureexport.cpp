/*
 * Sends orders about one picture file to a helper and hands back its reply, either the encoded
 * picture or whether part of it is cut off. The work happens in a callback that gets an idle
 * helper; if it doesn't run or stops early, the result stays null or false.
 */
#include "metadata/pictures/pictureexport.h"

#include "core/formats/jpegdata.h"
#include "metadata/client/helperclient.h"
#include "metadata/client/helperpicture.h"
#include "metadata/pictures/pictureorder.h"

QByteArray imageDataFromFile(
    const QString &path, const PictureExport &wanted, const std::function<bool()> &isWanted)
{
    PictureOrder order{wanted.longestSide, wanted.format, false, wanted.keepsExif, wanted.keepsIptc,
        encoderQuality(wanted.quality), wanted.colorSpace, {}};
    QByteArray result;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        if (wanted.watermark) {
            // A watermark takes two trips: the first order returns pixels, the watermark is drawn
            // here, and the second order carries the marked picture back for encoding.
            order.wantsPixels = true;
            const auto plain = HelperPicture::decode(crashGuardGetPicture(helper, path, order.encode()));
            if (!plain)
                return;
            const QImage marked = wanted.watermark(plain->image);
            order.picture = marked.isNull() ? plain->image : marked;
            // Otherwise, the second reply would be pixels again instead of a file.
            order.wantsPixels = false;
        }
        result = crashGuardGetPicture(helper, path, order.encode());
    });
    return result;
}

bool isCutOffPhoto(const QString &path, const std::function<bool()> &isWanted)
{
    bool isCutOff = false;
    withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
        isCutOff = !crashGuardGetInfo(helper, HelperCommand::CutOffPhoto, path, 0).isEmpty();
    });
    return isCutOff;
}
