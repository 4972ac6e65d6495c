#include "support/sourcefolder.h"

QString sourceFolder()
{
    return TAVROLIND_SOURCE_DIR;
}
