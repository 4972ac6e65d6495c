#pragma once

#include "search/query/findquery.h"

#include <QWidget>

// Where people enter the value of a condition. Every kind of value has a class of its own, which makes the
// controls, shows the value of a stored row, and answers one.
class QueryInput : public QWidget {
public:
    QueryInput();

    virtual void setValue(const findQueryRow &row) = 0;
    // Adds the row; without a value there is none.
    virtual void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const = 0;
};

// What the comparisons of queryvocabulary.cpp name.
using QueryInputMaker = QueryInput *(*)();

QueryInput *noInput(); // the comparison says it all

QueryInput *textInput();
QueryInput *patternInput(); // knows the signs of FieldPattern
QueryInput *keywordInput();
QueryInput *keywordPatternInput();
QueryInput *personInput();
QueryInput *audioCodecInput();
QueryInput *annotationInput(); // a text in one of the fields that people have named
QueryInput *annotationNameInput();

QueryInput *numberInput();
QueryInput *sizeInput();
QueryInput *durationInput();
QueryInput *periodInput(); // in days
QueryInput *focalLengthInput();
QueryInput *isoInput();
QueryInput *exposureInput();
QueryInput *fNumberInput();

QueryInput *dayInput();
QueryInput *monthInput();
QueryInput *monthAndYearInput();
QueryInput *yearInput();
QueryInput *weekdayInput();
QueryInput *timeInput();

QueryInput *labelInput();
QueryInput *fileKindInput();
QueryInput *flashInput();
QueryInput *ratingInput();
QueryInput *relationInput(); // to a standard size
