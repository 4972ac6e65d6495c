#pragma once

#include "core/base/hook.h"
#include "core/text/textid.h"

// Short messages that need no answer and disappear by themselves. Main thread.
class PassingNotes : public Hook<PassingNotes> {
public:
    virtual void tell(const QString & /*text*/) { }

protected:
    PassingNotes() = default;
};

void tellInPassing(const QString &text); // any thread

// Says how many files a command has put into a folder that people chose, if there are any. Both texts end
// with a placeholder for the folder's name, and `aboutSeveral` begins with one for the number of files. Any
// thread.
void tellWhereFilesAre(qsizetype count, const QString &folder, TextID aboutOne, TextID aboutSeveral);
