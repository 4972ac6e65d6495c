#pragma once

#include "search/query/findquery.h"

#include <QWidget>

// The controls for the value of a condition. Each kind of value has its own subclass, which creates the
// controls, shows the value of a stored condition and returns the edited one.
class QueryInput : public QWidget {
public:
    QueryInput();

    virtual void setValue(const findQueryRow &row) = 0;
    // Adds the condition to the query. Does nothing if there is no value.
    virtual void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const = 0;
};

// The table in queryvocabulary.cpp uses these functions.
using QueryInputMaker = QueryInput *(*)();

QueryInput *noInput(); // for comparisons without a value

QueryInput *textInput();
QueryInput *patternInput(); // also offers the special texts of FieldPattern
QueryInput *keywordInput();
QueryInput *keywordPatternInput();
QueryInput *personInput();
QueryInput *audioCodecInput();
QueryInput *annotationInput(); // a text in one of the annotation fields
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
QueryInput *relationInput(); // compares with a standard size
