/*
 * Gathers the data from Qt, sysconf() and text files of the kernel. thisMachine() reads them anew
 * at each call, and a file that can't be opened leaves its value empty or 0.
 */
#include "platform/system/machine.h"

#include <QFile>
#include <QStringList>
#include <QSysInfo>
#include <unistd.h>

namespace platform {

static QString lineOf(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readLine(200)).trimmed() : QString();
}

// Returns a value of the first processor in the list.
static QString processorValue(const QByteArray &list, const char *name)
{
    // Each line has the form "name : value", with blanks or tabs before the colon. The first match
    // is returned, so later processors don't matter.
    for (const QByteArray &line : list.split('\n')) {
        const qsizetype colon = line.indexOf(':');
        if (colon > 0 && line.left(colon).trimmed() == name)
            return QString::fromUtf8(line.mid(colon + 1)).trimmed();
    }
    return {};
}

Machine thisMachine()
{
    Machine machine;
    machine.system =
        QSysInfo::prettyProductName() + ", " + QSysInfo::kernelType() + ' ' + QSysInfo::kernelVersion();

    const QString folder = "/sys/class/dmi/id/";
    QStringList model = {lineOf(folder + "sys_vendor"), lineOf(folder + "product_name")};
    // Without this, a missing vendor or product would leave a stray space in the joined name.
    model.removeAll(QString());
    machine.model = model.join(' ');

    QFile file("/proc/cpuinfo");
    const QByteArray list = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    machine.processor = processorValue(list, "model name");
    // Drops the fraction: "2400.123" becomes 2400. A missing value is an empty text, which gives
    // 0.
    machine.megahertz = int(processorValue(list, "cpu MHz").toDouble());
    machine.processors = int(::sysconf(_SC_NPROCESSORS_ONLN));
    machine.memory = quint64(::sysconf(_SC_PHYS_PAGES)) * quint64(::sysconf(_SC_PAGESIZE));
    return machine;
}
}
