#pragma once

#include "catalog/records/metadatafields.h"

#include <QWidget>
#include <functional>

// Controls for values that people write about files. Each tells a new value when an edit has ended that
// changed it.
using ValueChanged = std::function<void(const QString &value)>;

// For a value of the table, in the form that it has in a preset.
QWidget *valueEditor(const MetadataField &field, const QString &value, const ValueChanged &changed);

// For any text. It suggests what was typed before under the same name (TavTaggerCache), and a code between
// two delimiters gives way to the text that it stands for.
class KVItemPickerTextField;
class KVTextField;
KVItemPickerTextField *textEditor(const QString &name, const QString &value, const ValueChanged &changed);
KVTextField *longTextEditor(const QString &value, const ValueChanged &changed); // with line breaks; it grows

class VextalTokenField;
VextalTokenField *keywordsEditor(const QStringList &keywords);
VextalTokenField *peopleEditor(const QStringList &people);

class QFormLayout;
void addValueRow(QFormLayout *form, const QString &title, QWidget *editor);
QFormLayout *valueForm();
