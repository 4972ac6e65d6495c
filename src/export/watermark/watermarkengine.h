#pragma once

#include "core/base/notification.h"
#include "core/base/results.h"

#include <QHash>
#include <QImage>
#include <QVariantMap>
#include <mutex>

namespace Notify {
inline constexpr Notification<> WatermarkPresetsChanged{"wmpChanged"}; // their names or their number
}

// What a preset is made of. Only its name is always there.
namespace WatermarkKey {
inline const QString Name = "name";
inline const QString Text = "pString"; // none: no text
inline const QString TextSizePercent = "pSizePercent"; // of the picture; 0: that in pixels counts
inline const QString TextSize = "pSize";
inline const QString FontName = "pFontName";
inline const QString FontStyle = "pFontStyle";
inline const QString TextOpacity = "pOpac"; // percent
inline const QString TextColor = "pTxtCol"; // RgbColor::toText()
inline const QString TextPlace = "pPosIdx"; // 0 to 8: in rows of three from the top left
inline const QString ImageName = "pImgName"; // none: no image
inline const QString ImageFile = "pImgFileName"; // in the application data folder
inline const QString ImageOpacity = "pImgOpac"; // percent
inline const QString ImageSizePercent = "pImgSizePercent"; // of the picture's shorter side
inline const QString ImagePlace = "pImgPosIdx";
}

// The watermarks that people keep: a text, an image or both. Several may have the same name, so edits go by
// their place in the list, which is sorted by name; a call by name takes the first. Edits belong to the main
// thread, everything that is const to any.
class TavWatermarkEngine {
public:
    static TavWatermarkEngine &singleton();

    QList<QVariantMap> presets() const;
    bool hasPresetWithName(const QString &name) const { return !copyPresetByName(name).isEmpty(); }
    QVariantMap copyPresetByName(const QString &name) const; // empty: there is none

    // They answer the place where the preset is afterwards.
    qsizetype addPreset(QVariantMap preset, const QString &name);
    qsizetype renamePreset(qsizetype place, const QString &newName);
    qsizetype duplicatePreset(qsizetype place);
    void changePreset(qsizetype place, const QVariantMap &changes); // the other values stay
    void deletePreset(qsizetype place);

    // A copy of the file becomes the preset's image. BadParameter when it is no picture.
    Result setImage(qsizetype place, const QString &path);
    void removeImage(qsizetype place);

    // The picture with the watermark; null when there is nothing to draw.
    QImage watermarkImage(const QImage &image, const QVariantMap &preset) const;
    QImage watermarkImage(const QImage &image, const QString &presetName) const;
    bool canDraw(const QString &presetName) const; // false also when only its image is lost

private:
    TavWatermarkEngine();
    qsizetype insert(const QVariantMap &preset);
    QVariantMap takePreset(qsizetype place);
    void storeAllPresets();
    void deleteUnusedImage(const QVariantMap &formerPreset);
    QImage imageOf(const QVariantMap &preset) const;

    mutable std::mutex m_mutex;
    QList<QVariantMap> m_presets;
    mutable QHash<QString, QImage> m_images; // by their files, which never change
};
