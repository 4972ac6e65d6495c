#pragma once

#include "core/values/rgbcolor.h"

#include <QList>

// "labels.xml", by which people take the names and colours of their labels elsewhere. UTF-8; names stand
// unescaped, and the parts of a colour go from 0 to 255:
//    <?xml version="1.0" encoding="UTF-8"?>
//    <labels>
//    <lbl>                       15 times
//    <txt>Red</txt>
//    <rgb>246,119,111</rgb>
//    </lbl>
//    </labels>
struct LabelFile {
    struct Label {
        std::optional<QString> name; // empty: the file does not say
        std::optional<RgbColor> color;
    };
    QList<Label> labels; // from label 1 on

    QByteArray encode() const;
    static LabelFile decode(QByteArrayView bytes); // as many labels as it has; none when it is no such file

    static LabelFile ofPreferences();
    void storeInPreferences() const;
};
