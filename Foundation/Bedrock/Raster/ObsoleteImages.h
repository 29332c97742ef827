// Old models hold pictures as objects of an outside component that no longer exists. Each loads as a
// placeholder that owns the picture as an `ARasterImage`. A placeholder is never stored again, so an upgrade
// has to take its image while the model loads; the imaging library must be running then.
//
// The data of such an object, little-endian.  offset size
//                                                  0    2   0xFFFF
//                                                  2    2   not used
//                                                  4    2   n
//                                                  6    n   the name of its class, 8-bit text
//                                              6 + n        an image file, up to the end
#pragma once

#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Core/Ownership/Owner.h"

class ARasterImage;

class Obsolete3PartyImage : public A3PartyObject {
public:
    Obsolete3PartyImage();
    ~Obsolete3PartyImage() override;

    // Null before one is set. An image that no codec could read is not valid.
    ARasterImage* getImage() const { return m_image.get(); }
    Owner<ARasterImage> takeImage();
    void setImage(Owner<ARasterImage> image);

private:
    Owner<ARasterImage> m_image;
};

class ObsoleteAImage : public Obsolete3PartyImage {
public:
    BEDROCK_PERSISTENT(ObsoleteAImage, A3PartyObject)
};

class ObsoleteSECImage : public Obsolete3PartyImage {
public:
    BEDROCK_PERSISTENT(ObsoleteSECImage, A3PartyObject)
};

class ObsoleteSECJpeg : public ObsoleteSECImage {
public:
    BEDROCK_PERSISTENT(ObsoleteSECJpeg, A3PartyObject)
};

// "ASECJpeg" in files. Its record does not derive from A3PartyObject.
class ObsoleteASECJpeg : public ObsoleteSECJpeg {
public:
    BEDROCK_PERSISTENT(ObsoleteASECJpeg, AObject)
};

// The names of their records.
using A3PartyAImage = ObsoleteAImage;
using A3PartySECImage = ObsoleteSECImage;
using A3PartySECJpeg = ObsoleteSECJpeg;

namespace A3Party {

class ObsoleteImageArchiveMgr final : public ArchiveMgr {
public:
    static ArchiveMgr* instance(const ARuntimeClass* cls); // the same for every class

    // Warns and writes nothing.
    void storeObject(const void* object, MyArchive& stream) override;
    // Throws Archive::CorruptData for a damaged header or a class that is no placeholder, and CFileException*
    // if the temporary file cannot be written.
    void* loadObject(const ARuntimeClass* cls, MyArchive& stream) override;
};

} // namespace A3Party
