/*
 * Keeps a hidden buddy label in step with a list's accessible name, and leaves the text of other
 * labels alone.
 */
#include "controls/look/spokenlabel.h"

#include <QComboBox>
#include <QLabel>

namespace {
// The type marks labels made here, so a later call can tell them from visible ones.
struct SpokenLabel final : QLabel {
    using QLabel::QLabel;
};
}

static QLabel *labelOf(const QComboBox &list)
{
    for (QObject *sibling : list.parentWidget()->children()) {
        auto *label = qobject_cast<QLabel *>(sibling);
        if (label && label->buddy() == &list)
            return label;
    }
    return nullptr;
}

void labelForScreenReaders(QComboBox &list)
{
    const QString name = list.accessibleName();
    if (name.isEmpty() || !list.parentWidget())
        return;
    QLabel *label = labelOf(list);
    if (!label) {
        label = new SpokenLabel(list.parentWidget());
        label->setBuddy(&list);
        label->hide();
    }
    // In a label with a buddy, a single "&" would mark a shortcut.
    if (dynamic_cast<SpokenLabel *>(label))
        label->setText(QString(name).replace('&', "&&"));
}
