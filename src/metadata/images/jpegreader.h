#pragma once

#include <csetjmp>
#include <cstdio> // jpeglib.h needs it

#include <jerror.h>
#include <jpeglib.h>

// On errors, libjpeg uses longjmp(), so a step must not have objects with destructors.
class JpegReader {
public:
    JpegReader()
    {
        info.err = jpeg_std_error(&m_errors);
        info.client_data = this;
        m_errors.error_exit = [](j_common_ptr info) {
            std::longjmp(static_cast<JpegReader *>(info->client_data)->m_exit, 1);
        };
        m_errors.emit_message = [](j_common_ptr info, int) {
            if (info->err->msg_code == JWRN_HIT_MARKER)
                static_cast<JpegReader *>(info->client_data)->lacksData = true;
        };
    }
    ~JpegReader() { jpeg_destroy_decompress(&info); }

    template <typename Step>
    bool tryTo(const Step &step)
    {
        if (setjmp(m_exit))
            return false;
        step();
        return true;
    }

    jpeg_decompress_struct info = {};
    bool lacksData = false; // the picture ended early, and libjpeg made up the rest

private:
    jpeg_error_mgr m_errors = {};
    std::jmp_buf m_exit = {};
};
