// Fills the hooks through which lower rooms reach services of higher ones. Every hook between rooms is filled
// here, before the bootstrap and all ordinary load-time objects.
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

namespace {

struct Wiring {
    Wiring() {
        ExceptionCache::s_fileNameOf = [](const AArchive& archive) -> AString {
            return archive.getFileName();
        };
    }
};

[[gnu::init_priority(101)]] const Wiring g_wiring;

} // namespace
