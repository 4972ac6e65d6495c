#pragma once

#include "core/base/notification.h"
#include "core/base/results.h"

#include <QHash>
#include <QImage>
#include <QVariantMap>
#include <mutex>

namespace Notify {
inline constexpr Notification<> WatermarkPresetsChanged{"wmpChanged"}; // added, removed or renamed
}

// The keys of a watermark preset. Only the name is always there.
namespace WatermarkKey {
inline const QString Name = "name";
inline const QString Text = "pString"; // missing if the watermark has no text
inline const QString TextSizePercent = "pSizePercent"; // of the picture; if 0, TextSize counts
inline const QString TextSize = "pSize";
inline const QString FontName = "pFontName";
inline const QString FontStyle = "pFontStyle";
inline const QString TextOpacity = "pOpac"; // percent
inline const QString TextColor = "pTxtCol"; // RgbColor::toText()
inline const QString TextPlace = "pPosIdx"; // 0 to 8: rows of three from the top left
inline const QString ImageName = "pImgName"; // missing if the watermark has no image
inline const QString ImageFile = "pImgFileName"; // a file name in the application data folder
inline const QString ImageOpacity = "pImgOpac"; // percent
inline const QString ImageSizePercent = "pImgSizePercent"; // of the picture's shorter side
inline const QString ImagePlace = "pImgPosIdx";
}

// People's watermark presets, each with a text, an image or both. Several can have the same name, so changes
// use the index in the list, which is sorted by name. Functions that take a name use the first match. Call
// non-const functions on the main thread only.
class TavWatermarkEngine {
public:
    static TavWatermarkEngine &singleton();

    QList<QVariantMap> presets() const;
    bool hasPresetWithName(const QString &name) const { return !copyPresetByName(name).isEmpty(); }
    QVariantMap copyPresetByName(const QString &name) const; // empty if there is no such preset

    // These return the preset's new index.
    qsizetype addPreset(QVariantMap preset, const QString &name);
    qsizetype renamePreset(qsizetype place, const QString &newName);
    qsizetype duplicatePreset(qsizetype place);
    void changePreset(qsizetype place, const QVariantMap &changes); // keeps all other values
    void deletePreset(qsizetype place);

    // Copies the file and uses the copy as the preset's image. Returns BadParameter if it isn't a picture.
    Result setImage(qsizetype place, const QString &path);
    void removeImage(qsizetype place);

    // Returns the picture with the watermark, or null if there is nothing to draw.
    QImage watermarkImage(const QImage &image, const QVariantMap &preset) const;
    QImage watermarkImage(const QImage &image, const QString &presetName) const;
    bool canDraw(const QString &presetName) const; // also false if only its image is missing

private:
    TavWatermarkEngine();
    qsizetype insert(const QVariantMap &preset);
    QVariantMap takePreset(qsizetype place);
    void storeAllPresets();
    void deleteUnusedImage(const QVariantMap &formerPreset);
    QImage imageOf(const QVariantMap &preset) const;

    mutable std::mutex m_mutex;
    QList<QVariantMap> m_presets;
    mutable QHash<QString, QImage> m_images; // by file name; these files never change
};
