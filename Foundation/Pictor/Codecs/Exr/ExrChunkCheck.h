// The OpenEXR library does not notice a chunk that unpacks to fewer bytes than its pixels need, when it is
// uncompressed, run-length coded or zipped: it delivers what its buffer held before.
#pragma once

namespace Pictor {

struct ExrFile;

// Returns false when the file lacks such a chunk, or one is too short. Of zipped chunks only the first and the
// last of each level are unpacked: they show a header that does not fit, and a checksum guards the others.
bool hasWholeChunks(const ExrFile& file);

} // namespace Pictor
