/*
 * Keeps the watermark presets in a sorted list in memory, writes the whole list to the preferences
 * after each change, and manages the image files that presets refer to. A changing method edits
 * the list under the mutex, releases it, and then stores the list. The mutex isn't recursive and
 * presets() locks it too, so nothing here may call presets() or a method that uses it while
 * holding the lock. An image file is deleted only after the list no longer mentions it, and
 * drawing loads images on demand into a cache that the same mutex protects.
 */
#include "export/watermark/watermarkengine.h"

#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/formats/imagedata.h"
#include "core/preferences/pref.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "export/watermark/watermark.texts.h"
#include "export/watermark/watermarkdrawing.h"

#include <QFileInfo>

static const Pref<QVariantList> storedPresets{"watermark-presets"};

static QString pathOfImageFile(const QString &name)
{
    return tavLogAppSupportFolderPath() + '/' + name;
}

// Copies an image to the application data folder and sets `copy` to its name there.
static Result copyImageFile(const QString &path, QString *copy)
{
    // Everything is checked in memory first, so a file that isn't a picture leaves nothing behind
    // in the folder.
    QByteArray content;
    if (const int error = feLoadFile(path, &content))
        return error;
    if (storedPicture(content).isNull())
        return Result::BadParameter;
    *copy = PMRStringCreateUUID() + '.' + QFileInfo(path).suffix();
    // `copy` is already set if saving fails, so callers may use it only when the result is Ok. The
    // random name gives each copy its own entry in the image cache, even if the same picture is
    // added twice.
    return feSaveFile(pathOfImageFile(*copy), content);
}

TavWatermarkEngine &TavWatermarkEngine::singleton()
{
    static TavWatermarkEngine &engine = *new TavWatermarkEngine; // never deleted; may be used until exit
    return engine;
}

TavWatermarkEngine::TavWatermarkEngine()
{
    // insert() sorts each preset into its place, so the stored order doesn't matter.
    for (const QVariant &preset : storedPresets.get())
        insert(preset.toMap());
}

QList<QVariantMap> TavWatermarkEngine::presets() const
{
    // The caller gets its own copy of the list and can go through it without holding the lock.
    const std::lock_guard lock(m_mutex);
    return m_presets;
}

QVariantMap TavWatermarkEngine::copyPresetByName(const QString &name) const
{
    for (const QVariantMap &preset : presets()) {
        // Names must match exactly, including upper and lower case.
        if (preset.value(WatermarkKey::Name).toString() == name)
            return preset;
    }
    return {};
}

// Inserts the preset after others of the same name, so that looking up that name still finds the same one.
qsizetype TavWatermarkEngine::insert(const QVariantMap &preset)
{
    const auto nameOf = [](const QVariantMap &one) { return one.value(WatermarkKey::Name).toString(); };
    const std::lock_guard lock(m_mutex);
    // With the names A, B, B and C, another B goes to index 3, after both others.
    const auto place = std::ranges::upper_bound(
        m_presets, nameOf(preset),
        [](const QString &a, const QString &b) { return compareNaturalOrder(a, b) < 0; }, nameOf);
    return std::distance(m_presets.begin(), m_presets.insert(place, preset));
}

void TavWatermarkEngine::storeAllPresets()
{
    QVariantList list;
    for (const QVariantMap &preset : presets())
        list << preset;
    storedPresets.set(list);
}

qsizetype TavWatermarkEngine::addPreset(QVariantMap preset, const QString &name)
{
    // Replaces the name that the preset brought along, which is how renaming and duplicating work.
    preset.insert(WatermarkKey::Name, name);
    if (const QString file = preset.value(WatermarkKey::ImageFile).toString(); !file.isEmpty())
        feWriteFinderComment(pathOfImageFile(file), name, false)
            .ignore("it only helps people who look into the folder");
    const qsizetype place = insert(preset);
    // Store before posting, so that whoever reacts to the notification finds the list and the
    // preferences in agreement.
    storeAllPresets();
    Notifications::center().post(Notify::WatermarkPresetsChanged);
    return place;
}

// Neither stores the list nor notifies, so the caller has to do both. `place` must be a valid
// index.
QVariantMap TavWatermarkEngine::takePreset(qsizetype place)
{
    const std::lock_guard lock(m_mutex);
    return m_presets.takeAt(place);
}

qsizetype TavWatermarkEngine::renamePreset(qsizetype place, const QString &newName)
{
    // The preset is taken out and added again because the new name may belong elsewhere: in A, B,
    // C, renaming the first to D returns 2.
    return addPreset(takePreset(place), newName);
}

qsizetype TavWatermarkEngine::duplicatePreset(qsizetype place)
{
    QVariantMap preset = presets().at(place);
    const QString name = preset.value(WatermarkKey::Name).toString() + Text::CopySuffix();
    QString freeName = name;
    // Tries the name with the suffix alone, then with 1, 2 and so on after it, until no preset has
    // it.
    for (int n = 1; hasPresetWithName(freeName); ++n)
        freeName = name + ' ' + QString::number(n);
    const QString file = preset.value(WatermarkKey::ImageFile).toString();
    QString copy;
    // With a file of its own, the duplicate doesn't depend on what happens to the first preset's
    // image.
    if (!file.isEmpty() && copyImageFile(pathOfImageFile(file), &copy) == Result::Ok)
        preset.insert(WatermarkKey::ImageFile, copy); // otherwise, both presets use the same file
    return addPreset(preset, freeName);
}

void TavWatermarkEngine::changePreset(qsizetype place, const QVariantMap &changes)
{
    {
        const std::lock_guard lock(m_mutex);
        // Equal keys are overwritten. `changes` must not contain the name, because the list isn't
        // sorted again here; renamePreset() does that.
        m_presets[place].insert(changes);
    }
    storeAllPresets();
}

void TavWatermarkEngine::deletePreset(qsizetype place)
{
    const QVariantMap preset = takePreset(place);
    storeAllPresets();
    // Has to follow the removal from the list, or the preset itself would still count as a user of
    // the file.
    deleteUnusedImage(preset);
    Notifications::center().post(Notify::WatermarkPresetsChanged);
}

Result TavWatermarkEngine::setImage(qsizetype place, const QString &path)
{
    QString copy;
    // If copying fails, the preset keeps its former image.
    if (const Result error = copyImageFile(path, &copy))
        return error;
    // Remember the former file name, because the next step overwrites it.
    const QVariantMap before = presets().at(place);
    changePreset(place,
        {{WatermarkKey::ImageName, QFileInfo(path).completeBaseName()}, {WatermarkKey::ImageFile, copy}});
    deleteUnusedImage(before);
    return Result::Ok;
}

void TavWatermarkEngine::removeImage(qsizetype place)
{
    const QVariantMap before = presets().at(place);
    {
        const std::lock_guard lock(m_mutex);
        m_presets[place].remove(WatermarkKey::ImageName);
        m_presets[place].remove(WatermarkKey::ImageFile);
    }
    storeAllPresets();
    deleteUnusedImage(before);
}

void TavWatermarkEngine::deleteUnusedImage(const QVariantMap &formerPreset)
{
    const QString file = formerPreset.value(WatermarkKey::ImageFile).toString();
    const auto hasIt = [&](const QVariantMap &one) { return one.value(WatermarkKey::ImageFile) == file; };
    // Duplicated presets can share one file, so it stays as long as another preset refers to it.
    if (!file.isEmpty() && std::ranges::none_of(presets(), hasIt))
        feDeleteFileAtPath(pathOfImageFile(file)).logFailure("deleting the image of a watermark");
}

QImage TavWatermarkEngine::imageOf(const QVariantMap &preset) const
{
    const QString file = preset.value(WatermarkKey::ImageFile).toString();
    if (file.isEmpty())
        return {};
    // Held while loading, so that threads drawing with the same preset don't read the file twice.
    // Other threads wait meanwhile.
    const std::lock_guard lock(m_mutex);
    if (!m_images.contains(file)) {
        QByteArray content;
        // A file that can't be loaded isn't remembered, so the next call tries again.
        if (feLoadFile(pathOfImageFile(file), &content) != 0)
            return {};
        m_images.insert(file, storedPicture(content));
    }
    return m_images.value(file);
}

QImage TavWatermarkEngine::watermarkImage(const QImage &image, const QVariantMap &preset) const
{
    const auto isEmpty = [&](const QString &key) { return preset.value(key).toString().isEmpty(); };
    return isEmpty(WatermarkKey::Text) && isEmpty(WatermarkKey::ImageName)
        ? QImage()
        : withWatermark(image, preset, imageOf(preset));
}

bool TavWatermarkEngine::canDraw(const QString &presetName) const
{
    const QVariantMap preset = copyPresetByName(presetName);
    // An unknown name gives an empty preset, which has neither a file nor a text, so the answer is
    // false.
    return preset.value(WatermarkKey::ImageFile).toString().isEmpty()
        ? !preset.value(WatermarkKey::Text).toString().isEmpty()
        : !imageOf(preset).isNull();
}

QImage TavWatermarkEngine::watermarkImage(const QImage &image, const QString &presetName) const
{
    // An unknown name leads to an empty preset and therefore to a null image.
    return watermarkImage(image, copyPresetByName(presetName));
}
