// Lists a Dropbox with 500 folders, where each reply takes 20 ms, compared with sending one request after the
// other.
#include "../cataloging/runs.h"
#include "online/standindropbox.h"

#include "core/feedback/job.h"
#include "online/clouds/dropboxclient.h"
#include "online/clouds/dropboxlink.h"
#include "online/clouds/dropboxstore.h"

#include <cstdio>

static constexpr int folderCount = 500;

static double timeOfListing(const std::function<CloudOutcome(Progress &)> &work)
{
    const auto run = [&] {
        UnseenProgress progress;
        if (runJob(progress, [&](Progress &p) { return work(p).result; }) != 0)
            qFatal("the folders could not be listed");
    };
    return bestOf(run);
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    StandInDropbox box;
    // Folder 47 gets /2/47/note.txt, so there are 25 upper folders with 20 folders in each.
    for (int folder = 0; folder < folderCount; ++folder)
        box.add(QString("/%1/%2/note.txt").arg(folder / 20).arg(folder), "x");
    Prefs::dropboxPageAddress.set(box.address());
    Prefs::dropboxApiAddress.set(box.address());
    Prefs::dropboxAppKey.set(box.appKey);
    DropboxLink &link = DropboxLink::singleton();
    link.handleRedirect(box.redirectFrom(link.begin()));
    // The link is completed while events are processed, so they have to run until it is there.
    while (!link.isLinked())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);

    box.delayMs = 20;
    // Asks only for the 500 lower folders, not for the 25 above them, and stops at the first call
    // that fails.
    const double oneByOne = timeOfListing([](Progress &progress) {
        DropboxClient client(progress);
        CloudOutcome outcome;
        for (int folder = 0; folder < folderCount && outcome.isDone(); ++folder)
            outcome =
                client.call("files/list_folder", {{"path", QString("/%1/%2").arg(folder / 20).arg(folder)}})
                    .outcome;
        return outcome;
    });
    // Each run lists into a new catalog, so none finds the entries of the one before.
    const double atOnce = timeOfListing([&](Progress &progress) {
        ListedCatalog catalog(0, nullptr);
        CloudListing listing{catalog, {}};
        return DropboxStore(box.email).list(listing, progress);
    });
    std::printf("one request after the other      %6.3f s\n", oneByOne);
    std::printf(
        "several folders at once          %6.3f s  %5.2f of that (target 0.33)\n", atOnce, atOnce / oneByOne);
}
