#pragma once

#include "core/values/dates.h"

// The number of date formats for lists: two that follow the locale, and six for programs.
constexpr int listDateForms = 8;
QString exportMakeDateTimeString(MacSeconds seconds, int form); // "-" if there is no date

// Remembers the last date, because consecutive files often have the same one.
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
