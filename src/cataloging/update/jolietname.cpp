#include "cataloging/update/jolietname.h"

#include <QString>

QByteArray jolietName(QByteArrayView name)
{
    QString cut = QString::fromUtf8(name).left(longestJolietName);
    for (QChar &c : cut)
        c = QStringView(u"*/:;?\\").contains(c) ? QChar('_') : c;
    return cut.toUtf8();
}
