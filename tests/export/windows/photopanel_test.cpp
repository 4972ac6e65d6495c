#include "catalog/fixtures/samplelibrary.h"
#include "core/preferences/pref.h"
#include "export/watermark/watermarkengine.h"
#include "export/windows/photopanel.h"
#include "support/dialogs.h"

#include <QComboBox>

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
    engine.addPreset({}, "Agency");
    EXPECT_EQ(watermarks.currentText(), "Studio");
    panel.close();
}
