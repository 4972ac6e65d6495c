// bench_imageanalysis FOLDER: catalogs the photos of the folder and analyzes them, on one core and on all.
// Measures how long faces, tags, text and feature prints take. Each run first loads the models for every
// thread, which takes as long as several photos. That time is shown separately.
#include "../cataloging/runs.h"
#include "../timing.h"

#include "core/feedback/job.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/analysis/picturewalk.h"

// Looks at all photos as many times as there are `rounds`.
static Time timeFor(quint32 catalog, PictureAspects aspects, int threads, size_t rounds)
{
    const auto look = [=](WalkedPicture &picture) {
        const PictureFacts facts = imageEngineAnalyseOneImage(picture.image(), aspects);
        return PictureNews{.store = [facts](ItemEditor &item) { return facts.store(item, true); }};
    };
    const PictureTask task = {.look = look, .threads = threads};
    const std::vector<PictureSource> sources(rounds, PictureSource(CatalogList::singleton().find(catalog)));
    constexpr int once = 1;
    return bestTime([] {},
        [&] {
            UnseenProgress progress;
            if (runJob(progress, [&](Progress &unseen) { return walkPictures(sources, task, unseen); }))
                qFatal("the analysis failed");
        },
        once);
}

struct AnalysisTime {
    Time loading, photos;
};

// The second round finds all models loaded, so it takes only the time for the photos.
static AnalysisTime analysisTime(quint32 catalog, PictureAspects aspects, int threads)
{
    const Time once = timeFor(catalog, aspects, threads, 1), twice = timeFor(catalog, aspects, threads, 2);
    const Time photos = {twice.seconds - once.seconds, twice.processor - once.processor};
    return {{once.seconds - photos.seconds, once.processor - photos.processor}, photos};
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
        const auto [loadingOne, one] = analysisTime(catalog, aspects, 1);
        const auto [loadingAll, all] = analysisTime(catalog, aspects, 0);
        printf("%-15s %6.1f ms a photo on one core, %5.1f on all: %.1f times as fast (target: 5); "
               "of the processor %.1f and %.1f; loading the models %.1f and %.1f s\n",
            name, 1000 * one.seconds / double(photos), 1000 * all.seconds / double(photos),
            one.seconds / all.seconds, 1000 * one.processor / double(photos),
            1000 * all.processor / double(photos), loadingOne.seconds, loadingAll.seconds);
    }
}
