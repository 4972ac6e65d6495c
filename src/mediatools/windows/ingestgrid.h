#pragma once

#include "controls/iconview/iconview.h"
#include "mediatools/ingest/ingestdevice.h"

#include <QCache>
#include <QHash>
#include <QSet>

// Shows the files on the open device as pictures, newest first. Requests thumbnails only for visible files
// and keeps only the latest ones, as JPEGs, so that a full card needs little memory.
class IngestGrid : public QSRIconView,
                   private MVXIconViewDataSourceProtocol,
                   private MVXIconViewDelegateProtocol {
public:
    IngestGrid();
    ~IngestGrid() override;

    void setDevice(const IngestDevice::Ref &device); // removes all files; null for no device
    void addFiles(const QList<IngestFile> &files);
    void removeFiles(const QList<quint32> &ids);
    void setThumbnail(quint32 id, const QByteArray &jpeg); // empty if there is none
    QByteArray thumbnail(quint32 id) const { return m_thumbnails[id] ? *m_thumbnails[id] : QByteArray(); }
    void markAsCopied(quint32 id);
    void setCopied(const std::function<bool(const IngestFile &)> &which); // and removes all other marks

    const IngestFile *firstFile() const
    {
        return m_order.empty() ? nullptr : &*m_files.constFind(m_order.front());
    }
    QList<IngestFile> allFiles() const { return m_files.values(); }
    QList<IngestFile> selectedFiles() const;
    void selectFiles(const std::function<bool(const IngestFile &)> &which); // and deselects all others
    void deselectFiles(const std::function<bool(const IngestFile &)> &which);

    QWidget *sizeSlider(); // call this only once

    std::function<void()> selectionHasChanged, deletePressed, selectAllPressed;

private:
    bool comesBefore(quint32 one, quint32 other) const;
    int indexOf(quint32 id) const;
    void changeOrder(const std::function<void()> &change);
    void redraw(quint32 id);
    QPixmap pictureOf(quint32 id, const QSize &pixels);

    int numberOfItemsInView() const override { return int(m_order.size()); }
    QString nameOfRootItem() const override;
    QString nameOfItemAtIndex(int index) const override { return fileAt(index).name; }
    QString annotationOfItemAtIndex(int index, int line) const override;
    Picture iconOfItemAtIndex(int index, const QSize &size, double scale) override;
    QIcon badgeForItemAtIndex(int index) const override;
    void newSelection() override { selectionHasChanged(); }
    void deleteSelectedItems() override { deletePressed(); }
    void cellSizeWasChanged(int width) override;

    const IngestFile &fileAt(int index) const { return *m_files.constFind(m_order[size_t(index)]); }

    IngestDevice::Ref m_device;
    QHash<quint32, IngestFile> m_files;
    std::vector<quint32> m_order;
    QSet<quint32> m_copied;
    QSet<quint32> m_asked; // files whose thumbnail was requested but hasn't arrived; some never will
    QCache<quint32, QByteArray> m_thumbnails; // JPEGs
    QCache<quint32, QPixmap> m_pixmaps; // scaled to m_pixmapSize
    QSize m_pixmapSize;
};
