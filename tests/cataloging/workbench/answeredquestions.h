#pragma once

#include "cataloging/request/questions.h"

#include <functional>

// Answers the questions that cataloging asks. Without an answer from the test, it acts as if nobody were
// there.
struct AnsweredQuestions : CatalogingQuestions {
    QString insertVolume(quint32 catalog) override
    {
        return onInsertVolume ? onInsertVolume(catalog) : CatalogingQuestions::insertVolume(catalog);
    }
    DuplicateAnswer duplicate(const DuplicateQuestion &question) override
    {
        return onDuplicate ? onDuplicate(question) : CatalogingQuestions::duplicate(question);
    }
    bool editSettings(catSettingsBlock &settings) override
    {
        return onEditSettings ? onEditSettings(settings) : CatalogingQuestions::editSettings(settings);
    }

    std::function<QString(quint32 catalog)> onInsertVolume;
    std::function<DuplicateAnswer(const DuplicateQuestion &)> onDuplicate;
    std::function<bool(catSettingsBlock &)> onEditSettings;
};
