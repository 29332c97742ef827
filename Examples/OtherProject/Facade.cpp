/*
 * Lists the fields of Facade that are saved, builds a metric one around a picture file, and draws
 * that picture at a reduced size to sample its color.
 */
#include "Facade.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(Facade, .schema = 1) {
    DD_ENTRY(m_parts);
    DD_ENTRY(m_units);
    DD_ENTRY(m_photo);
    DD_ENTRY(m_bounds);
}

Owner<Facade> makeFacade(const AString& photo) {
    auto facade = makeOwner<Facade>();
    facade->m_units = makeOwner<AUnits>(UnitSystem::Metric);
    facade->m_units->setFormatOptions(UnitType::UT_Length, FormatOptions(DisplayUnitType::DUT_METERS));
    facade->m_photo = makeOwner<ARasterImage>(photo, ImageFileFormat::Png);
    facade->m_bounds = Outline(XYZ(0, 0, 0), XYZ(10, 1, 8));
    return facade;
}

COLORREF drawnColorOf(Facade& facade) {
    ARasterImage& photo = *facade.m_photo;
    ARasterImage sheet(80, 50, ImageBitsPerPixel::Bits32, /*compress=*/false);
    platform::BitmapDC dc(sheet.getCBitmap()->GetSafeHandle());
    photo.initLODLoader(nullptr, /*parallel=*/false);
    // The whole photo is scaled into the 80 by 50 sheet, so the pixel at (40, 25) read below is
    // its middle.
    photo.draw(&dc, {0, 0, 80, 50}, {0, 0, photo.getWidth(), photo.getHeight()}, /*opaqueRuns=*/false);
    return GetPixel(dc.m_hDC, 40, 25);
}
