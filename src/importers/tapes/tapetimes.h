#pragma once

#include "cataloging/update/localminutes.h"

#include <QStringView>

// Converts "2011-02-16T19:41:32.531867000Z" to catalog time. Returns 0 for any other text. The decimals are
// optional.
class TapeTimes {
public:
    TMTime operator()(QStringView text) const;

private:
    const LocalMinutes m_local;
};
