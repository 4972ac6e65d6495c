#pragma once

class QLineEdit;
class QString;

// For a text that people choose instead of typing it. They can undo this, unlike QLineEdit::setText(), after
// which Ctrl+Z would take back an earlier edit of a photo.
void fillField(QLineEdit &field, const QString &text);
