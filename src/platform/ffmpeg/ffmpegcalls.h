#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#if LIBAVCODEC_VERSION_INT >= AV_VERSION_INT(60, 31, 100)
#define SIDE_DATA_CALL av_packet_side_data_get
#else
#define SIDE_DATA_CALL av_stream_get_side_data
#endif

// clang-format off
#define FFMPEG_CALLS(call) call(SIDE_DATA_CALL) \
    call(av_channel_layout_default) call(av_dict_free) call(av_dict_get) call(av_dict_set) \
    call(av_frame_alloc) call(av_frame_free) call(av_frame_get_buffer) call(av_freep) \
    call(av_guess_sample_aspect_ratio) call(av_log_set_level) call(av_malloc) call(av_new_packet) \
    call(av_opt_set_double) call(av_packet_alloc) call(av_packet_free) call(av_packet_unref) \
    call(av_pix_fmt_desc_get) call(av_read_frame) call(av_seek_frame) call(av_shrink_packet) \
    call(av_strdup) call(av_strerror) call(av_write_frame) call(av_write_trailer) \
    call(avcodec_alloc_context3) call(avcodec_descriptor_get) call(avcodec_find_decoder) \
    call(avcodec_find_encoder) call(avcodec_flush_buffers) call(avcodec_free_context) \
    call(avcodec_get_name) call(avcodec_open2) call(avcodec_parameters_from_context) \
    call(avcodec_parameters_to_context) call(avcodec_receive_frame) call(avcodec_receive_packet) \
    call(avcodec_send_frame) call(avcodec_send_packet) call(avformat_alloc_context) \
    call(avformat_alloc_output_context2) call(avformat_close_input) call(avformat_find_stream_info) \
    call(avformat_free_context) call(avformat_new_stream) call(avformat_open_input) \
    call(avformat_write_header) call(avio_alloc_context) call(avio_context_free) call(swr_alloc) \
    call(swr_close) call(swr_config_frame) call(swr_convert_frame) call(swr_free) call(swr_is_initialized) \
    call(swr_set_matrix) call(sws_freeContext) call(sws_getCoefficients) call(sws_getColorspaceDetails) \
    call(sws_getContext) call(sws_scale) call(sws_setColorspaceDetails)
// clang-format on

// The functions of FFmpeg that we use. They are in a module that is loaded when first needed, because FFmpeg
// needs a hundred other libraries, which would double the time that Glintwick takes to start. To use another
// function, add its name above.
struct FfmpegCalls {
#define MEMBER(name) decltype(&::name) name;
    FFMPEG_CALLS(MEMBER)
#undef MEMBER
};
