/*
 * Asks what to do when a volume or folder already has a catalog. The constructor turns the
 * question into a heading, a sentence and a row of buttons. A button with an answer closes the
 * dialog with that answer as its result code, which ask() turns back into a DuplicateAnswer. The
 * button that shows the catalog has no answer and leaves the dialog open.
 */
#include "cataloging/windows/checkdoubles.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/announce.h"
#include "cataloging/volumes/volumes.texts.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/itemicons.h"
#include "core/desktop/fileinfo.h"
#include "core/text/common.texts.h"

#include <QApplication>
#include <QDir>
#include <QPushButton>
#include <QVBoxLayout>

static QString sentenceFor(const DuplicateQuestion &question)
{
    // Without certainty the sentence asks whether this really is the cataloged item, and isExact
    // isn't considered.
    if (!question.isCertain) {
        const QString name = dbGetCatalogString(question.catalog, CatalogString::Name);
        const TextID really = dbGetCatalogIsJustFolder(question.catalog) ? Text::ReallyTheFolderQuestion
                                                                         : Text::ReallyTheVolumeQuestion;
        return really(question.folder, name) + "\n\n" + Text::UpdateOnlyThatVolume(name);
    }
    // This tests whether isExact has a value, not whether it is false. Only with a value can the
    // text say if something has changed.
    if (!question.isExact)
        return Text::VolumeOrFolderIsCataloged();
    return *question.isExact ? Text::CatalogedAndUnchanged() : Text::CatalogedButChanged();
}

VXCheckDoublesController::VXCheckDoublesController(const DuplicateQuestion &question, QWidget *parent)
    : QDialog(parent)
{
    setWindowTitle(Text::AlreadyCataloged());
    auto *buttons = new QDialogButtonBox;
    // The inner lambda copies the answer, because it runs long after the constructor's variables
    // are gone.
    const auto addAnswer = [&](TextID text, QDialogButtonBox::ButtonRole role, DuplicateAnswer answer) {
        QPushButton *button = addDialogButton(buttons, text, role);
        connect(button, &QPushButton::clicked, this, [=, this] { done(int(answer)); });
        return button;
    };
    // The catalog's number is copied for the same reason, and its token is looked up only at the
    // click.
    connect(addDialogButton(buttons, Text::ShowCatalog, QDialogButtonBox::ResetRole), &QPushButton::clicked,
        this, [catalog = question.catalog] { announce(Notify::CatalogCreated, dbGetCatalogToken(catalog)); });
    addAnswer(Text::Eject, QDialogButtonBox::ResetRole, DuplicateAnswer::Eject)
        ->setEnabled(question.canEject);
    addAnswer(Text::Cancel, QDialogButtonBox::RejectRole, DuplicateAnswer::Cancel);
    QPushButton *update =
        addAnswer(Text::UpdateCatalog, QDialogButtonBox::AcceptRole, DuplicateAnswer::UpdateExisting);
    QPushButton *makeNew =
        addAnswer(Text::NewCatalog, QDialogButtonBox::AcceptRole, DuplicateAnswer::MakeNew);

    const QString name = question.folder.isNull() ? dbGetCatalogString(question.catalog, CatalogString::Name)
                                                  : feGetItemName(QDir::cleanPath(question.folder));
    QVBoxLayout *column = windowColumn(this);
    // The window follows the size its contents need and can't be resized by hand.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(dialogHeading(
        iconForItem(*VextalItem::itemWithCatalog(question.catalog)), name, sentenceFor(question)));
    column->addWidget(buttons);
    // If the match is uncertain, Return makes a new catalog, so it can't update the catalog of a
    // different volume by accident.
    QPushButton *harmless = question.isCertain ? update : makeNew;
    harmless->setDefault(true);
    harmless->setFocus();
}

DuplicateAnswer VXCheckDoublesController::ask()
{
    QApplication::beep();
    const int answer = exec();
    // Escape and closing the window give Rejected, which is 0. An answer with the number 0 would
    // thus come back as Cancel.
    return answer == Rejected ? DuplicateAnswer::Cancel : DuplicateAnswer(answer);
}
