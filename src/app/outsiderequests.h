#pragma once

#include "app/findurl.h"
#include "app/requestqueue.h"
#include "catalog/items/itemref.h"

class VXMainWindowController;

// What other programs hand to this one: links, files to open, and texts or files for one of its services.
class OutsideRequests : public QObject {
public:
    OutsideRequests(VXMainWindowController &window, RequestQueue &queue);

    void open(const QString &address); // "file:", "tavrolind:", or what Dropbox answers
    void parseUrl(const QString &url);
    void openFile(const QString &path);
    bool runService(const QString &name, const QStringList &pathsOrText); // false: no such service

private:
    void find(const FindRequest &request);
    void findText(const QString &text, bool canParse);
    void openNow(const QString &path);
    void openBookmark(const QString &path);
    void convertFiles(const QStringList &paths, bool (*takes)(const VextalItem &),
        void (*convert)(const ItemList &, QWidget *));

    VXMainWindowController &m_window;
    RequestQueue &m_queue;
};

// What OutsideRequests::open() takes for a word of the command line.
QString addressOfArgument(const QString &argument);
