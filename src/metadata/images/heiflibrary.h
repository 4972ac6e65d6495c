/*
 * Ties each kind of libheif object to the function that frees it, passed as a template argument,
 * so that a unique_ptr releases it on every way out of a scope.
 */
#pragma once

#include <libheif/heif.h>
#include <memory>

// Smart pointers for objects of libheif.
template <auto release>
struct HeifRelease {
    template <typename T>
    void operator()(T *object) const
    {
        release(object);
    }
};
using HeifContext = std::unique_ptr<heif_context, HeifRelease<heif_context_free>>;
using HeifHandle = std::unique_ptr<heif_image_handle, HeifRelease<heif_image_handle_release>>;
using HeifPicture = std::unique_ptr<heif_image, HeifRelease<heif_image_release>>;
using HeifEncoder = std::unique_ptr<heif_encoder, HeifRelease<heif_encoder_release>>;
