#include "controls/widgets/wordwrap.h"

bool hasEndlessWord(const QString &text)
{
    constexpr qsizetype endless = 5000;
    qsizetype start = 0;
    for (qsizetype place = 0; place < text.size(); ++place) {
        if (text[place].isSpace())
            start = place + 1;
        else if (place - start >= endless)
            return true;
    }
    return false;
}

QTextOption::WrapMode wrapModeFor(const QString &text)
{
    return hasEndlessWord(text) ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere;
}
