#include "controls/fields/datetimefield.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <utility>

void DateTimeField::keyPressEvent(QKeyEvent *event)
{
    const QChar typed = event->text().isEmpty() ? QChar() : event->text().front();
    // After the last digit of a part, Qt moves on to the next part automatically. If people then type the
    // separator, Qt would skip that part.
    if (std::exchange(m_wentOn, false) && (typed.isPunct() || typed.isSpace()))
        return;
    if (typed.isPrint() && lineEdit()->selectedText() == text())
        setSelectedSection(sectionAt(0));
    const Section part = currentSection();
    QDateTimeEdit::keyPressEvent(event);
    m_wentOn = typed.isDigit() && currentSection() != part;
}
