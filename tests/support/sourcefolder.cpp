/*
 * Compiles the text of sourcefolder.txt in as the expression to return.
 */
#include "support/sourcefolder.h"

QString sourceFolder()
{
    return
#include "sourcefolder.txt"
        ;
}
