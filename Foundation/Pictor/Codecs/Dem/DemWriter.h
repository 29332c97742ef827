// Writes one upright image of floats as a DEM, each column as a profile, and elevations cut to whole units.
//
// The frame needs a DemCorrelation: take the frame's own, or that of a DEM that was read. A DemVoidData may
// name the value of void cells. What a DEM cannot say is refused with "Could not build DEM": a rotation, a
// southern UTM zone, an unknown coordinate system.
#pragma once

#include "Pictor/Codecs/Dem/DemProperties.h"
#include "Pictor/Codecs/Framework/WriteFileBase.h"

namespace Pictor {

class DemWriteFileFrame : public WriteFrameBase {
public:
    DemWriteFileFrame();

    void setModelKind(ModelKind kind) override;
    void setPixelSizeBits(int bits) override;
    void setBitsPerPixel(int bits) override { setPixelSizeBits(bits); }
    void setPaletteSize(int count) override;
    void setPalette(const unsigned char* colors) override;
    // Refuses a geodetic placement in units that a DEM does not have.
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    bool isComplete() const override { return firstAccepted<DemCorrelation>() != nullptr; }

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override { addDemWriteProperties(list); }
    bool accepts(const FormatCodecPropertyInterface& property) const override {
        return dynamic_cast<const DemProperty*>(&property) != nullptr;
    }
};

class DemWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;

    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override { return std::make_unique<DemWriteFileFrame>(); }
};

} // namespace Pictor
