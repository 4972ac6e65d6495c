/*
 * Translates between label names and digiKam's numbers, which are positions in one fixed list of
 * names counted from 1.
 */
#include "metadata/xmp/xmplabels.h"

using namespace XmpSchema;

static const QStringList &labelsOfDigiKam() // from 1
{
    static const QStringList names = {
        "Red", "Orange", "Yellow", "Green", "Blue", "Purple", "Gray", "Black", "White"};
    return names;
}

std::optional<QString> xmpGetLabel(const XmpMeta &meta)
{
    const std::optional<QString> name = meta.property(xmp, "Label");
    // The number matters only if there is no name. A missing or unreadable number becomes 0, which
    // is no label.
    const int number = name ? 0 : meta.property(digiKam, "ColorLabel").value_or(QString()).toInt();
    return number > 0 && number <= labelsOfDigiKam().size() ? labelsOfDigiKam()[number - 1] : name;
}

int digiKamLabel(const QString &name)
{
    // indexOf() returns -1 for unknown names, which becomes 0; "Yellow" is at index 2 and becomes
    // 3.
    return int(labelsOfDigiKam().indexOf(name)) + 1;
}

bool digiKamNeedsNumberOf(const QString &name)
{
    static const QStringList understood = {"Red", "Yellow", "Green", "Blue", "Purple"};
    return digiKamLabel(name) != 0 && !understood.contains(name);
}
