#pragma once

class QPrinter;
class QString;
class QTreeView;

// Prints the rows that a list shows, black on white, with the columns that fit the page at a readable size.
void printTable(const QTreeView &list, const QString &title, QPrinter &printer);
