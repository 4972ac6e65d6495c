// bench_imageanalysis FOLDER: catalogs the photos of the folder and analyzes them, on one core and on all.
// Measures how long faces, tags, text and feature prints take.
#include "../cataloging/runs.h"
#include "../timing.h"

#include "core/feedback/job.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/analysis/picturewalk.h"

static Time timeFor(quint32 catalog, PictureAspects aspects, int threads)
{
    const auto look = [=](WalkedPicture &picture) {
        const PictureFacts facts = imageEngineAnalyseOneImage(picture.image(), aspects);
        return PictureNews{.store = [facts](ItemEditor &item) { return facts.store(item, true); }};
    };
    const PictureTask task = {.look = look, .threads = threads};
    const std::vector<PictureSource> sources = {PictureSource(CatalogList::singleton().find(catalog))};
    constexpr int once = 1;
    return bestTime([] {},
        [&] {
            UnseenProgress progress;
            if (runJob(progress, [&](Progress &unseen) { return walkPictures(sources, task, unseen); }))
                qFatal("the analysis failed");
        },
        once);
}

int main(int argc, char **argv)
{
    if (argc < 2)
        qFatal("which folder has the photos?");
    const QString folder = QDir(argv[1]).absolutePath();
    const auto photos = quint64(QDir(folder).entryList(QDir::Files).size());
    const BenchDatabase bench(argc, argv);
    catSettingsBlock request = requestFor(folder);
    const quint32 catalog = waitForCatalog(caPBCatalog(request), photos);
    const std::pair<const char *, PictureAspects> kinds[] = {
        {"faces", PictureAspect::Faces},
        {"tags", PictureAspect::Tags},
        {"text", PictureAspect::Text},
        {"feature prints", PictureAspect::Print},
        {"all", PictureAspect::Faces | PictureAspect::Tags | PictureAspect::Text | PictureAspect::Print},
    };
    printf("%llu photos\n", photos);
    for (const auto &[name, aspects] : kinds) {
        timeFor(catalog, aspects, 0); // loads the models for every thread
        const Time one = timeFor(catalog, aspects, 1), all = timeFor(catalog, aspects, 0);
        printf("%-15s %6.1f ms a photo on one core, %5.1f on all: %.1f times as fast (target: 5); "
               "of the processor %.1f and %.1f\n",
            name, 1000 * one.seconds / double(photos), 1000 * all.seconds / double(photos),
            one.seconds / all.seconds, 1000 * one.processor / double(photos),
            1000 * all.processor / double(photos));
    }
}
