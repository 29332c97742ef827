// Owners of OpenJPEG's objects. Only the sources of this folder include it.
#pragma once

#include <algorithm>
#include <memory>
#include <openjpeg.h>
#include <thread>

namespace Pictor {

template <auto Destroy> struct OpenJpegDeleter {
    template <class Object> void operator()(Object* object) const { Destroy(object); }
};

using OpenJpegCodec = std::unique_ptr<opj_codec_t, OpenJpegDeleter<opj_destroy_codec>>;
using OpenJpegStream = std::unique_ptr<opj_stream_t, OpenJpegDeleter<opj_stream_destroy>>;
using OpenJpegImage = std::unique_ptr<opj_image_t, OpenJpegDeleter<opj_image_destroy>>;

// Gives the codec threads of its own if that many samples are worth starting them.
inline void useThreadsFor(opj_codec_t* codec, std::int64_t samples) {
    constexpr std::int64_t samplesPerThread = 1 << 18, mostThreads = 8;
    if (samples < 2 * samplesPerThread) return;
    const std::int64_t processors = std::thread::hardware_concurrency();
    const std::int64_t threads = std::min({samples / samplesPerThread, processors, mostThreads});
    if (threads > 1) opj_codec_set_threads(codec, int(threads)); // on failure it works without them
}

} // namespace Pictor
