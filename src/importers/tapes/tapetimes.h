#pragma once

#include "cataloging/update/localminutes.h"

#include <QStringView>

// "2011-02-16T19:41:32.531867000Z", as catalogue time; 0 for every other text. Decimals may be missing.
class TapeTimes {
public:
    TMTime operator()(QStringView text) const;

private:
    const LocalMinutes m_local;
};
