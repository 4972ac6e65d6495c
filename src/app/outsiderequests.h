#pragma once

#include "app/findurl.h"
#include "app/requestqueue.h"
#include "catalog/items/itemref.h"

class VXMainWindowController;

// Handles what other programs send to this one: links, files to open, and texts or files for a service.
class OutsideRequests : public QObject {
public:
    OutsideRequests(VXMainWindowController &window, RequestQueue &queue);

    // "file:", "tavrolind:", or the link with which Dropbox returns from the browser
    void open(const QString &address);
    void parseUrl(const QString &url);
    void openFile(const QString &path);
    bool runService(const QString &name, const QStringList &pathsOrText); // false if there is no such service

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

// Turns an argument of the command line into an address for OutsideRequests::open().
QString addressOfArgument(const QString &argument);
