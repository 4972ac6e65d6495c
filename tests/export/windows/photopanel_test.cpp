/*
 * Checks the panel that exports photos and the rules for offering exports at all. The panel is a
 * singleton that keeps its controls between exports: exportPhotos() opens it with the stored
 * settings, and its menus have to follow presets that are added meanwhile. Tests therefore set
 * preferences before they open it, and close it at the end.
 */
#include "catalog/changes/presetsengine.h"
#include "catalog/fixtures/samplevolume.h"
#include "core/preferences/pref.h"
#include "export/sheets/moviesheets.h"
#include "export/watermark/watermarkengine.h"
#include "export/windows/photopanel.h"
#include "support/dialogs.h"

#include <QComboBox>
#include <QLabel>
#include <QSlider>

TEST(PhotoExportPanel, KeepsTheChosenWatermarkWhenAnotherOneIsMade)
{
    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"photo.jpg"}});
    TavWatermarkEngine &engine = TavWatermarkEngine::singleton();
    for (const char *name : {"Draft", "Studio"})
        engine.addPreset({}, name);
    Pref<QString>("EPMDWmName").set("Draft");
    exportPhotos({itemAt(disk, "photo.jpg")});
    VXExportPhotoPanel &panel = VXExportPhotoPanel::singleton();
    auto &watermarks = control<QComboBox>(panel, "Watermark");
    EXPECT_EQ(watermarks.currentText(), "Draft");
    watermarks.setCurrentText("Studio");
    // "Agency" comes before the other names in the alphabet. If the panel remembered a position
    // instead of the name, another watermark would now be chosen.
    engine.addPreset({}, "Agency");
    EXPECT_EQ(watermarks.currentText(), "Studio");
    panel.close();
}

TEST(PhotoExportPanel, KeepsTheChosenPresetWhenAnotherOneIsMade)
{
    const AnsweredAlerts alerts;
    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"photo.jpg"}});
    VXXMPPresetsEngine &engine = VXXMPPresetsEngine::singleton();
    ASSERT_EQ(engine.addPreset(emptyPreset(), "Studio"), 0);
    VXExportPhotoPanel &panel = VXExportPhotoPanel::singleton();
    exportPhotos({itemAt(disk, "photo.jpg")});
    const auto menus = panel.findChildren<QComboBox *>();
    // findText() returns -1 for menus without this preset. Position 0 doesn't count either, as the
    // presets come after another entry.
    const auto metadata =
        std::ranges::find_if(menus, [](auto *menu) { return menu->findText("Studio") > 0; });
    ASSERT_NE(metadata, menus.end());
    (*metadata)->setCurrentText("Studio");
    control(panel, "Export").click();
    // The new preset takes place 0 and moves "Studio" to place 1, so the reopened panel has to
    // find the choice by something other than its old position.
    ASSERT_EQ(engine.addPreset(emptyPreset(), "Agency"), 0);
    exportPhotos({itemAt(disk, "photo.jpg")});
    EXPECT_EQ((*metadata)->currentText(), "Studio");
    panel.close();
}

TEST(PhotoExportPanel, UsesTheSameScaleForQualityAsJpegEncoders)
{
    const AnsweredAlerts alerts;
    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"photo.jpg"}});
    const Pref<double> stored("ExportPhotoJPGQuality");
    VXExportPhotoPanel &panel = VXExportPhotoPanel::singleton();
    constexpr double formerDefault = 0.25;
    // Stored values from 0.5 to 1.0 are shown as 40 + 60 * value: 0.5 gives 70 and 1.0 gives 100.
    // The former default doesn't follow this, as 0.25 would give 55. It is shown as 85, like 0.75.
    for (const auto &[before, shown] : {std::pair(formerDefault, 85), {0.5, 70}, {1.0, 100}}) {
        stored.set(before);
        exportPhotos({itemAt(disk, "photo.jpg")});
        EXPECT_EQ(control<QSlider>(panel, "Quality").value(), shown);
        const auto labels = panel.findChildren<QLabel *>();
        EXPECT_TRUE(std::ranges::count(labels, QString::number(shown), &QLabel::text) == 1);
    }
    control<QSlider>(panel, "Quality").setValue(85);
    control(panel, "Export").click();
    // The way back from the slider: (85 - 40) / 60 = 0.75.
    EXPECT_EQ(stored.get(), 0.75);
}

TEST(Exports, AreOfferedOnlyForReadableFiles)
{
    const SampleLibrary library;
    const std::vector<SampleFile> files = {
        {"photo.jpg"}, {"film.mp4"}, {"old.zip/photo.jpg"}, {"old.zip/film.mp4"}};
    const ItemRef disk = library.add("Disk", files);
    // The flags turn the plain folder "old.zip" into an archive, whose files can't be read
    // directly from the disk.
    storeFlags(itemAt(disk, "old.zip"), ItemFlag::Archive | ItemFlag::ArchiveFile | 1);
    // The field marks the whole catalog as a cloud store. It has the same files as the disk, so
    // only their place makes the difference.
    const ItemRef bucket = library.add("Bucket", files, {},
        [](NewCatalog &catalog) { catalog.fields.insert(CatalogField::BackblazeId, "bucket"); });
    const auto areOffered = [](const ItemRef &catalog, const QString &folder) {
        const bool photo = photoExportCommands()[0].applies({{itemAt(catalog, folder + "photo.jpg")}, {}});
        const bool film = canMakeContactSheetForItem(*itemAt(catalog, folder + "film.mp4"));
        return std::pair(photo, film);
    };
    EXPECT_EQ(areOffered(disk, ""), std::pair(true, true));
    EXPECT_EQ(areOffered(disk, "old.zip/"), std::pair(false, false));
    EXPECT_EQ(areOffered(bucket, ""), std::pair(false, false));

    const AnsweredAlerts alerts;
    // The film is no photo and isn't counted in the message, so just the photo in the archive is
    // left out.
    const ItemList photos = {
        itemAt(disk, "photo.jpg"), itemAt(disk, "film.mp4"), itemAt(disk, "old.zip/photo.jpg")};
    photoExportCommands()[0].run({photos, {}});
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(alerts.shown[0].message,
        "One photo will be left out because it is inside an archive or in a cloud store.");
    VXExportPhotoPanel::singleton().close();
}
