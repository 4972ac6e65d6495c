#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "metadata/readers/readers.h"

// Readers that are still to be built. Whoever builds one takes its lines away.

static ReaderAnswer takeNothing(FileReading &)
{
    return ReaderAnswer::NotTaken;
}

ReaderAnswer miReadFileFinderIcon(FileReading &reading)
{
    return takeNothing(reading);
}

// Until then their rows say which setting keeps what another version has read of these files.
std::vector<MediaReader> movieReaders()
{
    return {{.step = ReaderStep::Movie, .kinds = FileKind::Movie, .read = takeNothing}};
}

int miSimpleReadVideoFileInfos(crashGuardBlock &, const QString &, const cgSimpleParam &, cgSimpleResult *)
{
    return Result::NothingFound;
}
