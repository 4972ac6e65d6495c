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
