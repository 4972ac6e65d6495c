#pragma once

#include "core/values/rgbcolor.h"

#include <QList>

// "labels.xml", with which people copy the names and colors of their labels to another computer. It is UTF-8.
// Names are not escaped, and color components range from 0 to 255:
//    <?xml version="1.0" encoding="UTF-8"?>
//    <labels>
//    <lbl>                       15 times
//    <txt>Red</txt>
//    <rgb>246,119,111</rgb>
//    </lbl>
//    </labels>
struct LabelFile {
    struct Label {
        std::optional<QString> name; // empty if the file doesn't say
        std::optional<RgbColor> color;
    };
    QList<Label> labels; // starts with label 1

    QByteArray encode() const;
    // Returns the labels it finds, none if this is not a label file.
    static LabelFile decode(QByteArrayView bytes);

    static LabelFile ofPreferences();
    void storeInPreferences() const;
};
