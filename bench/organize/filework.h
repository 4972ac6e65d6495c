/*
 * Lets benchmarks work on real files: BenchVolume fills a folder that a volume table presents as a
 * disk and catalogs it, and runTool runs an outside program or ends the benchmark if that fails.
 * All calls of fill() must come before catalog(), which waits for as many files as they have
 * written together.
 */
#pragma once

#include "../cataloging/runs.h"
#include "../timing.h"

#include "catalog/items/vextalitem.h"
#include "cataloging/modelservices.h"
#include "platform/system/childprocess.h"
#include "support/volumetable.h"

#include <QRandomGenerator>

// A volume to fill and catalog. It is declared as solid-state, because everything is read from the cache
// anyway.
class BenchVolume {
public:
    BenchVolume()
    {
        m_table.makeFolder("Disk");
        m_table.write(R"([{"mountPath": "DIR/Disk", "name": "Disk", "serial": "1", "totalBytes": 9000000000,
            "solidState": true}])");
    }

    QString path(const QString &inside = {}) const { return m_table.path("Disk/" + inside); }

    void fill(const QString &folder, int files, qint64 bytesEach)
    {
        m_table.makeFolder("Disk/" + folder);
        // This is 1 MiB of noise, written again and again until the file is long enough. A file of
        // 4,000 bytes takes one shortened write, one of 1,000,000,000 bytes takes 954. All files
        // of a call begin with the same bytes.
        std::vector<quint32> noise(1 << 18);
        QRandomGenerator::global()->fillRange(noise.data(), qsizetype(noise.size()));
        for (int number = 0; number < files; ++number, ++m_files) {
            QFile file(path(folder + '/' + QString::number(number) + ".bin"));
            file.open(QFile::WriteOnly);
            while (file.pos() < bytesEach) {
                const qint64 length =
                    std::min<qint64>(bytesEach - file.pos(), noise.size() * sizeof(quint32));
                if (file.write(reinterpret_cast<const char *>(noise.data()), length) < 0)
                    qFatal("the files could not be written");
            }
        }
    }

    ItemRef catalog(bool withChecksums) const
    {
        catSettingsBlock request = requestFor(m_table.path("Disk"));
        request.fileCheck = withChecksums;
        return VextalItem::itemWithCatalog(waitForCatalog(caPBCatalog(request), m_files));
    }

private:
    const VolumeTable m_table;
    quint64 m_files = 0;
};

inline void runTool(const QString &name, const QStringList &arguments)
{
    const auto tool = platform::ChildProcess::start(name, arguments, 0);
    // A tool that doesn't start, takes more than ten minutes or returns an error ends the program,
    // so no time of a failed run is reported.
    if (!tool || tool->wait(600'000) != 0)
        qFatal("%s failed", qPrintable(name));
}
