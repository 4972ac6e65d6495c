#pragma once

#include "core/values/dates.h"

// The forms in which lists have their dates: two of the locale, and six that programs can read.
constexpr int listDateForms = 8;
QString exportMakeDateTimeString(MacSeconds seconds, int form); // "-" without a date

// For many dates: neighbours are often from the same moment.
class ListDates {
public:
    explicit ListDates(int form)
        : m_form(form)
    {
    }
    QString text(MacSeconds seconds);

private:
    const int m_form;
    MacSeconds m_last = 0;
    QString m_lastText = "-";
};
