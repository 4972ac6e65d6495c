/*
 * Drives the save dialog as a person would and checks which file name comes back and which
 * questions are asked. A helper queues an action for the next dialog, types a name and accepts it,
 * and repeats this if the dialog comes again. Alerts are answered by a handler that records each
 * question.
 */
#include "controls/dialogs/savedialog.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"
#include "support/filecontent.h"

#include <QDialog>
#include <QFileInfo>
#include <QLineEdit>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(SaveDialog, AddsAMissingSuffixBeforeItAsksWhetherToReplaceAFile)
{
    const QTemporaryDir folder;
    for (const char *name : {"taken.pdf", "other.txt"})
        writeFile(folder.filePath(name), "old");
    int answer = 0;
    QStringList questions;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        questions << alert.message;
        // A planned answer serves once; after it, every question gets the second button.
        return std::exchange(answer, AlertAnswer::SecondButton);
    });
    const auto choose = [&](const QStringList &names) {
        qsizetype next = 0;
        // It is a std::function because it hands itself to inNextDialog, once for each name that
        // is left.
        std::function<void(QWidget &)> type = [&](QWidget &dialog) {
            dialog.findChild<QLineEdit *>("fileNameEdit")->setText(folder.filePath(names[next++]));
            static_cast<QDialog &>(dialog).done(QDialog::Accepted); // the desktop's dialog has asked by now
            if (next < names.size())
                inNextDialog(type);
        };
        inNextDialog(type);
        return QFileInfo(askWhereToSave(nullptr, {"Sheet", folder.path(), "sheet", "pdf"})).fileName();
    };
    // A dot alone doesn't make a suffix: "sheet v1.0" and "St. Gallen" get ".pdf", but "list.csv"
    // stays.
    const std::pair<const char *, const char *> cases[] = {{"sheet", "sheet.pdf"}, {"sheet.PDF", "sheet.PDF"},
        {"sheet v1.0", "sheet v1.0.pdf"}, {"St. Gallen", "St. Gallen.pdf"}, {"list.csv", "list.csv"},
        {"taken.pdf", "taken.pdf"}, {"other", "other.pdf"}};
    for (const auto &[typed, saved] : cases)
        EXPECT_EQ(choose({typed}).toStdString(), saved);
    // Even "taken.pdf" raises no question here, as it was typed in full.
    EXPECT_EQ(questions.size(), 0);

    answer = AlertAnswer::FirstButton; // then people can choose another name
    EXPECT_EQ(choose({"taken", "free"}).toStdString(), "free.pdf");
    // The first answer has been used up, so this question gets the second button, which replaces
    // the file.
    EXPECT_EQ(choose({"taken"}).toStdString(), "taken.pdf");
    EXPECT_EQ(questions, QStringList(2, "Replace the existing file 'taken.pdf'?"));
}
