#pragma once

#include <QString>

// Information about the computer. Unknown values are empty or 0.
namespace platform {
struct Machine {
    QString system; // name and version of the operating system
    QString model;
    QString processor;
    int processors = 0;
    int megahertz = 0;
    quint64 memory = 0; // in bytes
};

Machine thisMachine();
}
