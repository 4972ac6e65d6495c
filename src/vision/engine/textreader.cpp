/*
 * Reads lines of text with Tesseract. newReader() sets up a reader with its language, which is
 * slow, so a pool keeps readers for later calls. read() borrows one, gives it a gray copy of the
 * picture, collects the lines that are certain enough, and clears it before it goes back.
 */
#include "vision/engine/textreader.h"

#include <leptonica/allheaders.h>
#include <omp.h>
#include <stdexcept>
#include <tesseract/baseapi.h>
#include <tesseract/resultiterator.h>

static std::unique_ptr<tesseract::TessBaseAPI> newReader()
{
    auto reader = std::make_unique<tesseract::TessBaseAPI>();
    // Both libraries would print messages about pictures without text.
    reader->SetVariable("debug_file", "/dev/null");
    setMsgSeverity(L_SEVERITY_NONE);
    // Throwing keeps a reader without its language out of use; isInstalled() relies on this
    // exception.
    if (reader->Init(nullptr, "eng") != 0)
        throw std::runtime_error("no language for Tesseract");
    // The sparse mode would find letters in leaves and walls.
    reader->SetPageSegMode(tesseract::PSM_AUTO);
    return reader;
}

// Callers read many pictures on many threads, and Tesseract would start four more for each of them.
class OneThread {
public:
    OneThread() { omp_set_max_active_levels(0); }
    ~OneThread() { omp_set_max_active_levels(m_levels); }
    OneThread(const OneThread &) = delete;

private:
    // Initialized before the constructor's body runs, so this is the value from before the change,
    // which the destructor restores.
    const int m_levels = omp_get_max_active_levels();
};

TextReader::TextReader()
    : m_readers(newReader)
{
}

bool TextReader::isInstalled()
{
    try {
        // Borrowing a reader is the test: if one has to be made and the language is missing,
        // newReader() throws.
        return m_readers.with([](auto &) { return true; });
    } catch (const std::exception &) {
        return false;
    }
}

QStringList TextReader::read(const QImage &picture, float least)
{
    const OneThread oneThread;
    const QImage gray = picture.convertToFormat(QImage::Format_Grayscale8);
    return m_readers.with([&](tesseract::TessBaseAPI &reader) {
        QStringList lines;
        // The 1 is the number of bytes per pixel, which fits Grayscale8.
        reader.SetImage(gray.constBits(), gray.width(), gray.height(), 1, int(gray.bytesPerLine()));
        if (reader.Recognize(nullptr) == 0) {
            const std::unique_ptr<tesseract::ResultIterator> line(reader.GetIterator());
            // The loop handles a line before it asks for the next, so an empty result must be
            // caught here.
            if (line && !line->Empty(tesseract::RIL_TEXTLINE)) {
                do {
                    // Tesseract hands over an array that the caller has to delete.
                    const std::unique_ptr<char[]> text(line->GetUTF8Text(tesseract::RIL_TEXTLINE));
                    const QString read = QString::fromUtf8(text.get()).simplified();
                    // Tesseract's confidence goes from 0 to 100, so a `least` of 0.5 means 50.
                    if (!read.isEmpty() && line->Confidence(tesseract::RIL_TEXTLINE) >= least * 100)
                        lines << read;
                } while (line->Next(tesseract::RIL_TEXTLINE));
            }
        }
        // Drops the picture and its results but keeps the language loaded for the next call.
        reader.Clear();
        return lines;
    });
}
