/*
 * Asks what to find out about photos, or whether to analyze a video, and starts the work once
 * people agree. Both dialogs are created by a static method, which waits for askAbout and goes on
 * if people accept. For photos, the chosen aspects go to analyzeImages and are kept in lastAspects
 * for the next dialog. For videos, runOnItems calls analyzeVideoFile with the path of the film.
 */
#include "mediatools/windows/imageanalyzer.h"

#include "catalog/changes/itemjob.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/displays/popovernotification.h"
#include "controls/look/itemicons.h"
#include "controls/settings/settingspane.h"
#include "core/feedback/alerts.h"
#include "core/text/countedtext.h"
#include "mediatools/analysis/filmanalysis.h"
#include "mediatools/analysis/imageanalysis.h"
#include "mediatools/windows/analysis.texts.h"
#include "vision/vision.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

namespace {
struct AspectChoice {
    PictureAspect aspect;
    TextID title;
};
constexpr AspectChoice aspectChoices[] = {
    {PictureAspect::Faces, Text::AspectFaces},
    {PictureAspect::Tags, Text::AspectTags},
    {PictureAspect::Text, Text::AspectText},
    {PictureAspect::Print, Text::AspectPrint},
};

PictureAspects &lastAspects()
{
    static PictureAspects last =
        PictureAspect::Faces | PictureAspect::Tags | PictureAspect::Text | PictureAspect::Print;
    return last;
}

// Needs at least one item, since the first provides the icon of the heading.
QVBoxLayout *columnOf(QDialog *dialog, const ItemList &items, TextID note)
{
    QVBoxLayout *column = windowColumn(dialog);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(
        dialogHeading(iconOfSize(*items.first()), VextalItem::displayNameFromArray(items), note()));
    return column;
}
}

TavImageAnalyzer::TavImageAnalyzer(const ItemList &items, QWidget *parent)
    : QDialog(parent)
    , m_ignoresExistingData(new QCheckBox(Text::IgnoreExistingData()))
{
    setWindowTitle(Text::ImageAnalyzer());
    const PictureAspects possible = possibleAspects();
    QVBoxLayout *column = columnOf(this, items, Text::ImageAnalyzerNote);
    auto *boxes = new QVBoxLayout;
    boxes->setSpacing(8);
    column->addLayout(boxes);
    for (const AspectChoice &choice : aspectChoices) {
        auto *box = new QCheckBox(choice.title());
        // A box that can't be used is also unchecked, so chosen() leaves it out. If Faces and Text
        // were chosen last and Text and Print are possible now, Text alone is checked.
        box->setEnabled(possible & choice.aspect);
        box->setChecked(possible & lastAspects() & choice.aspect);
        boxes->addWidget(box);
        m_aspects.emplace_back(choice.aspect, box);
    }
    if (std::ranges::any_of(m_aspects, [](const auto &each) { return !each.second->isEnabled(); }))
        boxes->addWidget(smallPrint(Text::ModelsAreMissing()));
    boxes->addSpacing(6);
    boxes->addWidget(m_ignoresExistingData);

    auto *buttons = new QDialogButtonBox;
    QPushButton *start = addAcceptAndCancel(buttons, *this, Text::StartAnalysis());
    QPushButton *remove = addDialogButton(buttons, Text::DeleteFeaturePrints, QDialogButtonBox::ResetRole);
    // Feature prints are deleted by catalog, so the button needs items from which catalogs can be
    // derived.
    const ItemList catalogs = VextalItem::catalogListFromItemList(items);
    remove->setEnabled(!catalogs.isEmpty());
    connect(remove, &QPushButton::clicked, this, [=, this] { deleteCacheData(catalogs, remove); });
    column->addWidget(buttons);

    const auto validate = [=, this] { start->setEnabled(chosen()); };
    for (const auto &[aspect, box] : m_aspects)
        connect(box, &QCheckBox::toggled, this, validate);
    // Covers the state before the first toggle: without a checked box, there is nothing to analyze
    // and the start button is disabled.
    validate();
}

PictureAspects TavImageAnalyzer::chosen() const
{
    PictureAspects aspects;
    for (const auto &[aspect, box] : m_aspects)
        aspects.setFlag(aspect, box->isChecked());
    return aspects;
}

void TavImageAnalyzer::deleteCacheData(const ItemList &catalogs, QWidget *button)
{
    int deleted = 0;
    // Adds up the numbers over the catalogs, so people see one total: 3 and 4 deleted prints are
    // reported as 7.
    for (const ItemRef &catalog : catalogs)
        deleted += deleteFeaturePrints(catalog->itemID());
    constexpr CountedText message = {Text::FeaturePrintDeleted, Text::FeaturePrintsDeleted};
    KVPopoverNotification::showMessage(message(deleted), button);
}

void TavImageAnalyzer::startAnalysingItemList(const ItemList &items, QWidget *parent)
{
    TavImageAnalyzer dialog(items, parent);
    if (!askAbout(items, dialog))
        return;
    // Remembers the choice after people accept, so cancelling leaves the earlier one in place.
    lastAspects() = dialog.chosen();
    analyzeImages({picturesAmong(items), dialog.chosen(), dialog.m_ignoresExistingData->isChecked()});
}

TavVideoAnalyzer::TavVideoAnalyzer(const ItemList &film, QWidget *parent)
    : QDialog(parent)
{
    setWindowTitle(Text::VideoAnalyzer());
    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::StartAnalysis());
    columnOf(this, film, Text::VideoAnalyzerNote)->addWidget(buttons);
}

void TavVideoAnalyzer::startAnalysingAVideo(const ItemList &film, QWidget *parent)
{
    // Checks this before the dialog opens, so that people don't confirm an analysis that can't
    // run.
    if (!vision().can(VisionEngine::Labels)) {
        displayMessageAndInformation(Text::VideosCannotBeAnalyzed(), Text::VideosCannotBeAnalyzedNote());
        return;
    }
    TavVideoAnalyzer dialog(film, parent);
    if (!askAbout(film, dialog))
        return;
    const ItemJob job = {.title = Text::AnalyzingVideoFrames,
        .operation = Text::ToAnalyzeVideo,
        .stepsOfItem = stepsOfFilmAnalysis};
    // The callback needs the path alone, and passes the steps on so that analyzeVideoFile can
    // report progress within the film.
    runOnItems(film, job,
        [](VextalItem &, const QString &path, Progress &steps) { return analyzeVideoFile(path, steps); });
}
