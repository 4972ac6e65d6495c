/*
 * Opens the real dialog for web galleries, changes its controls from a callback and looks at the
 * settings that the export would use. settingsAfter() does the common work: it runs the dialog,
 * lets the test act in it, presses Export and returns the settings. A test that presses Export
 * itself thereby checks a refused attempt first and a successful one afterwards. Choices are
 * remembered between dialogs, and the preset engines are shared, so tests delete their watermarks.
 */
#include "catalog/changes/presetsengine.h"
#include "catalog/fixtures/samplelibrary.h"
#include "core/base/datafolders.h"
#include "export/watermark/watermarkengine.h"
#include "export/windows/watermarkeditor.h"
#include "export/windows/webgallerycontroller.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"

#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>

namespace {
class WebGalleryDialog : public testing::Test {
protected:
    // Returns the settings after people have made these changes and pressed Export.
    GallerySettings settingsAfter(const std::function<void(QWidget &dialog)> &act = [](QWidget &) {})
    {
        VXWebGalleryController dialog({disk}, nullptr);
        // The callback has to be ready before exec(), which returns only when the dialog is
        // closed.
        inNextDialog([&](QWidget &shown) {
            act(shown);
            control(shown, "Export").click();
        });
        EXPECT_EQ(dialog.exec(), QDialog::Accepted);
        return *dialog.startExport();
    }

    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"a"}});
};
}

TEST_F(WebGalleryDialog, StartsWithTheLastChoices)
{
    const QString preset = emptyPreset();
    ASSERT_EQ(VXXMPPresetsEngine::singleton().addPreset(preset, "Studio"), 0);
    const GallerySettings first = settingsAfter([](QWidget &dialog) {
        control<QComboBox>(dialog, "Template").setCurrentText("Sunset");
        control<QComboBox>(dialog, "XMP preset").setCurrentText("Studio");
        control<QComboBox>(dialog, "Picture name").setCurrentText("None");
        control<QLineEdit>(dialog, "Longer side in pixels").setText("50");
    });
    EXPECT_EQ(first.name, "Disk");
    // The 50 pixels typed above are too few and are raised to 128, the same value that the next
    // dialog starts with.
    EXPECT_EQ(first.mediaSize, 128);
    QString other = preset;
    setValueInPreset(other, "IPTCCaption", "Wrong");
    // "Agency" gets place 0, where "Studio" was. Its caption makes the two presets different, so a
    // dialog that remembers the position would return the wrong one below.
    ASSERT_EQ(VXXMPPresetsEngine::singleton().addPreset(other, "Agency"), 0);
    const GallerySettings next = settingsAfter();
    EXPECT_EQ(next.design.title, "Sunset");
    EXPECT_EQ(next.xmpPreset, preset);
    EXPECT_FALSE(next.nameField);
    EXPECT_TRUE(next.captionField);
    EXPECT_EQ(next.mediaSize, 128);
}

TEST_F(WebGalleryDialog, OffersNewWatermarksAtOnce)
{
    TavWatermarkEngine &engine = TavWatermarkEngine::singleton();
    const qsizetype place = engine.addPreset({{WatermarkKey::Text, "©"}}, "Draft");
    const GallerySettings settings = settingsAfter([&](QWidget &dialog) {
        TavWatermarkPresetsGUI editor;
        editor.showGUI();
        // The new text of the list item renames the preset, as if somebody had typed it in the
        // editor.
        editor.findChild<QListWidget *>()->item(int(place))->setText("Final");
        auto &menu = control<QComboBox>(dialog, "Watermark");
        // The menu may be updated only when events are handled, and qWaitFor() handles them while
        // it waits. The limit of a minute is just for failures, as the wait ends as soon as the
        // name is there.
        EXPECT_TRUE(QTest::qWaitFor([&] { return menu.findText("Final") > 0; }, 60'000));
        menu.setCurrentText("Final");
    });
    QImage picture(400, 300, QImage::Format_RGB32);
    picture.fill(Qt::gray);
    // The function is checked before it is called, because it can be empty when no watermark is
    // chosen.
    EXPECT_TRUE(settings.watermark && !settings.watermark(picture).isNull());
    engine.deletePreset(place);
}

TEST_F(WebGalleryDialog, AsksBeforeItExportsPhotosWithoutAMissingWatermark)
{
    TavWatermarkEngine &engine = TavWatermarkEngine::singleton();
    // Nobody has written "lost.png", so the preset has an image that can't be found.
    const qsizetype place = engine.addPreset(
        {{WatermarkKey::ImageName, "logo"}, {WatermarkKey::ImageFile, "lost.png"}}, "Lost logo");
    int asked = 0;
    const Installed<AlertAnswers> people{[&asked](const Alert &) {
        // The first answer goes back to the dialog and the second one exports anyway. The test
        // presses Export for the first question, settingsAfter() for the second.
        return asked++ == 0 ? AlertAnswer::FirstButton : AlertAnswer::SecondButton;
    }};
    settingsAfter([&](QWidget &dialog) {
        control<QComboBox>(dialog, "Watermark").setCurrentText("Lost logo");
        control(dialog, "Export").click();
        EXPECT_TRUE(dialog.isVisible());
    });
    EXPECT_EQ(asked, 2);
    engine.deletePreset(place);
}

TEST_F(WebGalleryDialog, StaysOpenIfATemplateCannotBeUsed)
{
    // The folder has the right suffix and is offered as a template, but there is nothing in it.
    ASSERT_TRUE(QDir().mkpath(copyTemplateFolderPath() + "/Empty" + galleryTemplateSuffix));
    QStringList messages;
    const Installed<AlertAnswers> people{[&messages](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    }};
    const GallerySettings settings = settingsAfter([](QWidget &dialog) {
        control<QComboBox>(dialog, "Template").setCurrentText("Empty");
        control(dialog, "Export").click();
        // Choosing another template works only if the dialog has survived the failed export.
        // settingsAfter() then presses Export again.
        control<QComboBox>(dialog, "Template").setCurrentText("Sunset");
    });
    EXPECT_EQ(settings.design.title, "Sunset");
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].contains("required index.html"));
}
