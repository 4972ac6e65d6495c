/*
 * Runs one import from reading to saving, and gathers everything that went wrong into a single
 * message. The format's reader fills the volumes in a job; unless the file turns out to have
 * another format or is already settled, the catalogs are named and saved, even after an error or a
 * stop.
 */
#include "importers/fileimport.h"

#include "cataloging/listedhandover.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/resulttext.h"
#include "importers/importers.texts.h"
#include "importers/request/failurelist.h"

namespace {
struct Reading {
    ImportOutcome outcome;
    bool wasStopped = false;
};

Reading read(const ImportFormat &format, const ImportRequest &request, ListedVolumes &volumes)
{
    PanelProgress progress({.title = format.title()});
    progress.setIndeterminate(true);
    Reading reading;
    const int error = runJob(progress, [&](Progress &inJob) {
        try {
            // Caught inside the job, so that running out of memory becomes an error code like any
            // other and the message can be shown afterwards.
            reading.outcome = format.read(request, volumes, inJob);
        } catch (const std::bad_alloc &) {
            return int(Result::OutOfMemory);
        }
        return 0;
    });
    // An error of the job replaces whatever outcome the reader had set.
    if (error)
        reading.outcome = {ImportOutcome::Trouble, resultText(error)};
    reading.wasStopped = progress.isCancelled();
    return reading;
}

ListedOutcome save(ListedVolumes &volumes, bool isWhole, const QString &title)
{
    PanelProgress progress({.title = title, .caption = Text::SavingImports});
    return addListedVolumes(volumes, isWhole, progress);
}

// Some lists don't name their medium. Name those catalogs after the file.
void nameAfterFile(const ListedVolumes &volumes, const QString &path)
{
    for (const auto &catalog : volumes.all()) {
        if (catalog->text(CatalogField::Name).isEmpty())
            catalog->setText(CatalogField::Name, QFileInfo(path).completeBaseName());
    }
}

QString notSaved(const ListedOutcome &saving)
{
    FailureList failures;
    for (const ListedOutcome::Failure &failure : saving.failures)
        failures.add(failure.name, failure.error);
    return failures.text(Text::ImportsNotSaved);
}
}

bool importFileAs(const ImportFormat &format, const ImportRequest &request, QString *message)
{
    ListedVolumes volumes(request.targetFolder);
    const auto [outcome, wasStopped] = read(format, request, volumes);
    // After a stop the reader may not have seen enough to judge the format, so this case isn't
    // reported as another format; it ends quietly below.
    if (outcome.kind == ImportOutcome::OtherFormat && !wasStopped) {
        *message = outcome.message;
        return false;
    }
    if (outcome.kind == ImportOutcome::Settled || outcome.kind == ImportOutcome::OtherFormat)
        return true;

    const QString fileName = QFileInfo(request.path).fileName();
    QStringList troubles;
    // The reader's own message is preferred. Without one, the text depends on whether any catalogs
    // were read before the trouble.
    if (outcome.kind == ImportOutcome::Trouble && !outcome.message.isEmpty())
        troubles << outcome.message;
    else if (outcome.kind == ImportOutcome::Trouble)
        troubles << (volumes.isEmpty() ? Text::ImportUnreadable(fileName) : Text::ImportedInPart(fileName));
    else if (volumes.isEmpty() && !wasStopped)
        troubles << Text::NothingToImport(fileName);

    // Must come before saving, and after reading, when it is known which catalogs have no name.
    nameAfterFile(volumes, request.path);
    // Tells the saving code whether the volumes are complete; trouble and a stop both make them
    // partial.
    const bool isWhole = outcome.kind == ImportOutcome::Imported && !wasStopped;
    const ListedOutcome saving = save(volumes, isWhole, format.title());
    // Unchanged catalogs are mentioned only beside another problem. On their own they cause no
    // message.
    if (!saving.unchanged.isEmpty() && !troubles.isEmpty())
        troubles << Text::CatalogStaysAsItWas(saving.unchanged.join(", "));
    if (!saving.failures.empty())
        troubles << notSaved(saving);
    if (saving.thumbnailError)
        troubles << Text::ImportedThumbnailsMissing(resultText(saving.thumbnailError));
    if (!troubles.isEmpty())
        displayMessage(troubles.join("\n\n"));
    return true;
}
