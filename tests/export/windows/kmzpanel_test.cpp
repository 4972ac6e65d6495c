/*
 * Makes choices in the panel for KMZ files and then saves or cancels in the file dialog that
 * accept() opens. A new panel shows what was stored, so each check of the remembered choices makes
 * another one.
 */
#include "export/windows/kmzpanel.h"

#include "support/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(KmzPanel, RemembersChoicesOnlyAfterSaving)
{
    const QTemporaryDir folder;
    const auto choose = [&](const QString &previews, bool saves) {
        PMRSavePanel panel(nullptr);
        panel.findChild<QComboBox *>()->setCurrentText(previews);
        panel.findChild<QCheckBox *>()->setChecked(false);
        inNextDialog([&](QWidget &dialog) {
            auto &files = static_cast<QFileDialog &>(dialog);
            files.selectFile(folder.filePath("Trip"));
            // done() is protected in QFileDialog but public in QDialog. It is virtual, so the file
            // dialog's own version runs all the same. `saves` turns into 1 or 0, which are
            // QDialog's Accepted and Rejected.
            static_cast<QDialog &>(files).done(saves);
        });
        panel.accept();
        EXPECT_EQ(panel.result(), saves);
        return panel.settings();
    };
    choose("None", false);
    EXPECT_EQ(PMRSavePanel(nullptr).findChild<QComboBox *>()->currentText(), "180 pixels");
    EXPECT_TRUE(PMRSavePanel(nullptr).findChild<QCheckBox *>()->isChecked());

    // Each round saves, so the last one, with 320 pixels, is what the next panel has to start
    // with.
    for (const auto &[previews, size] : {std::pair("640 pixels", 640), {"None", 0}, {"320 pixels", 320}}) {
        const KmzExport settings = choose(previews, true);
        EXPECT_EQ(settings.previewSize, size);
        EXPECT_FALSE(settings.addsMetadata);
        EXPECT_EQ(settings.path, folder.filePath("Trip.kmz"));
    }
    EXPECT_EQ(PMRSavePanel(nullptr).findChild<QComboBox *>()->currentText(), "320 pixels");
}
