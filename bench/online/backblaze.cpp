// Catalogs a bucket with 200,000 files, compared with the time that rclone takes to list it, with a delay of
// 20 ms to the service. Also measures how much memory a 2 GB download needs.
#include "../cataloging/runs.h"

#include "core/feedback/progress.h"
#include "online/clouds/arrivingfile.h"
#include "online/clouds/backblaze.h"
#include "online/clouds/cloudservice.h"
#include "online/services/onlineprefs.h"
#include "online/standins/standinservice.h"
#include "platform/system/memory.h"
#include "support/sourcefolder.cpp" // benchmarks link no tests

#include <cstdio>

namespace {
constexpr int files = 200'000;
// Equals the 2147483648 bytes ordered for film.mov, and main compares the arrived size with it.
// The cast comes before the shift because the result doesn't fit into an int.
constexpr quint64 largeSize = quint64(2) << 30;
const QString keyID = "00b00a753e4d839f553249650", key = "K001/secret+key";

// Nobody could answer a question here, so any message, including a request to connect, ends the
// benchmark with its text.
struct NobodyThere : CloudService {
    std::shared_ptr<CloudStore> storeOf(quint32) override { return nullptr; }
    void askToConnect(const CloudOutcome &why, std::function<void()>) override { tell(why.text()); }
    void tell(const QString &message) override { qFatal("%s", qPrintable(message)); }
    void workBegins() override { }
};

void listWithRclone(const QString &address)
{
    QProcess rclone;
    rclone.start("rclone",
        {"--config", "/dev/null", "--b2-endpoint", address, "--b2-account", keyID, "--b2-key", key, "lsf",
            "-R", "--fast-list", "--files-only", ":b2:Many"});
    // There is no time limit. rclone lsf prints one line per file, so the line breaks are the
    // number of files.
    if (!rclone.waitForFinished(-1) || rclone.readAllStandardOutput().count('\n') != files)
        qFatal("rclone does not see all files");
}
}

int main(int argc, char **argv)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:"); // no keyring
    const BenchDatabase bench(argc, argv);
    StandInService service("backblaze.py");
    service.order(R"({"many": {"Many": 200000}})");
    service.order(R"({"large": {"Large": {"film.mov": 2147483648}}, "delay": 0.02})");
    Prefs::backblazeAddress.set(service.address());
    BackblazeAccount account;
    account.setKey(keyID, key);
    UnseenProgress progress;
    QList<BackblazeAccount::Bucket> buckets;
    if (!account.listBuckets(&buckets, progress).isDone())
        qFatal("the stand-in shows no buckets");

    NobodyThere people;
    listWithRclone(service.address()); // so that the stand-in has already created its lists
    const double ours = secondsOf([&] {
        catalogStore(people, std::make_shared<BackblazeBucket>(account, buckets[0]));
        waitForCatalog(0, files);
    });
    const double theirs = secondsOf([&] { listWithRclone(service.address()); });
    std::printf("200,000 files: %.2f s, rclone %.2f s\n", ours, theirs);

    BackblazeBucket large(account, buckets[1]);
    ListedCatalog listed(0, std::make_shared<ThumbnailSpool>(0));
    CloudListing listing{listed};
    const CloudOutcome outcome = large.list(listing, progress);
    const NewCatalog catalog = listed.take();
    const QTemporaryDir folder;
    ArrivingFile file(folder.path());
    // The peak starts at this value, so the printed difference covers only the growth during the
    // download and can't be negative.
    const quint64 before = platform::residentMemory();
    quint64 most = before;
    file.grows = [&](quint64 size) {
        // Samples only while the size is in the first 256 KiB of a 16 MiB stretch, which keeps the
        // measuring cheap. A size of 33,600,000 is 45,568 bytes past such a border and counts, but
        // 34,000,000 doesn't.
        if (size % (16 << 20) < (1 << 18))
            most = std::max(most, platform::residentMemory());
    };
    // The bucket holds one file, so item 1 is film.mov. Its MoreText field has the ID to download
    // it by.
    const QString id = QString::fromUtf8(fieldOfItem(catalog.data, 1, ItemField::MoreText).toByteArray());
    const double seconds = secondsOf([&] {
        if (!large.download({{"film.mov"}, id}, file, progress).isDone() || file.size() != largeSize)
            qFatal("the large file did not arrive: %s", qPrintable(outcome.text()));
    });
    std::printf("2 GB: %.1f s, %.1f MB of memory\n", seconds, double(most - before) / 1e6);
}
