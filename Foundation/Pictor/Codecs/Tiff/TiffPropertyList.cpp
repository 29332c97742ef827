/*
 * Builds the property list of one TIFF directory, either from the tags it holds or, for writing,
 * from what can be set on it. The directory is parsed once, and a series of steps then appends to
 * the caller's list, each one leaving out what does not apply. Most steps serve both modes and
 * branch on the writing flag. The dialect reaches many of the properties, and in QB it also
 * changes some values and the order near the end.
 */
#include "Pictor/Codecs/Tiff/TiffPropertyList.h"

#include "Pictor/Codecs/Tiff/TiffPlanes.h"

namespace Pictor {

namespace {

using Organization = TiffDataOrganization::Organization;

// Parsed fields come from m_directory, other tags straight from m_tiff, so the handle must stay on
// the same directory from construction until build() returns.
class ListBuilder {
public:
    ListBuilder(TIFF* tiff, const TiffListOptions& options, FormatCodecPropertySetIterator& list)
        : m_tiff(tiff), m_directory(tiff), m_options(options), m_dialect(options.dialect), m_list(list) {}

    // The order of the calls is the order of the list.
    void build() {
        addDensity();
        if (hasTransparency()) m_list.add(TiffTransparency(m_dialect));
        if (m_directory.isGray())
            m_list.add(TiffPhotometricInterpretation(m_directory.photometric == PHOTOMETRIC_MINISBLACK));
        addBitonalColors();
        m_list.add(TiffCompression(m_directory, m_options.allowsLzw, m_dialect));
        m_list.add(m_options.isForWriting ? offeredOrganization() : storedOrganization());
        if (isBitonal()) m_list.add(TiffFillOrder());
        addTexts();
        addSampleRange();
        // The TIFF codes 1 to 3 (unsigned, signed, float) become 0 to 2. Greater ones, such as
        // untyped data, have no property.
        if (m_directory.sampleFormat <= SAMPLEFORMAT_IEEEFP)
            m_list.add(TiffSampleFormatProperty(m_directory.sampleFormat - SAMPLEFORMAT_UINT, m_dialect));
        // Page information can only be read, so a write frame ends here, with a no-data value and
        // an association that are still unset.
        if (m_options.isForWriting) {
            m_list.add(TiffVoidDataProperty());
            m_list.add(TiffAssociation(TiffAssociation::Unspecified));
            return;
        }
        if (const auto noData = TiffVoidDataProperty::read(m_tiff, m_directory)) m_list.add(*noData);
        // QB lists the association before the page information, the plain dialect after it.
        if (isQB()) addAssociation();
        if (const auto page = TiffPageInformation::read(m_tiff, m_dialect)) m_list.add(*page);
        if (!isQB()) addAssociation();
    }

private:
    bool isQB() const { return m_dialect == TiffDialect::QB; }
    bool isBitonal() const { return m_directory.isGray() && m_directory.bits == 1; }

    // A unit other than none or centimetre counts as inches. A write frame keeps the density of 1
    // by 1 and takes just the units from the directory; a read frame lists nothing when the
    // density is unknown.
    void addDensity() {
        const auto unit = tagValue<std::uint16_t>(m_tiff, TIFFTAG_RESOLUTIONUNIT);
        DensityUnits units = DensityUnits::PerInch;
        if (unit == RESUNIT_NONE) units = DensityUnits::None;
        if (unit == RESUNIT_CENTIMETER) units = DensityUnits::PerCentimetre;
        TiffDensity density(1, 1, isQB() ? DensityUnits::PerInch : units, m_dialect);
        density.setUnits(units);
        if (!m_options.isForWriting) {
            // When the file has only one of the two, libtiff reports the other as 0.
            density.setDensity(findTag<float>(m_tiff, TIFFTAG_XRESOLUTION).value_or(0),
                               findTag<float>(m_tiff, TIFFTAG_YRESOLUTION).value_or(0));
            if (!density.isKnown()) return;
        }
        m_list.add(density);
    }

    // A write frame offers transparency for any RGB directory. When reading, 8-bit RGB with one
    // extra sample goes by the type of that sample, and associated alpha does not count. Other
    // layouts, such as 16-bit RGB, go by whether there are four samples.
    bool hasTransparency() const {
        if (m_directory.photometric != PHOTOMETRIC_RGB) return false;
        if (m_options.isForWriting) return true;
        if (m_directory.pixelBits() != 24 || m_directory.extraSamples.size() != 1)
            return m_directory.samples == 4;
        const std::uint16_t type = m_directory.extraSamples[0];
        return type == EXTRASAMPLE_UNASSALPHA || (isQB() && type == EXTRASAMPLE_UNSPECIFIED);
    }

    void addBitonalColors() {
        // Six bytes are two RGB entries, the palette of a 1-bit image: entry 0 is the background,
        // entry 1 the foreground.
        if (m_directory.palette.size() != 2 * 3) return;
        const std::uint8_t* entry = m_directory.palette.data();
        for (const int code : {ColorCode::Background, ColorCode::Foreground}) {
            ImagePixel pixel;
            pixel.set(PixelType::Rgba, std::array<std::uint8_t, 4>{entry[0], entry[1], entry[2], 255});
            FormatCodecColorProperty color(code);
            color.setColor(pixel, code);
            m_list.add(color);
            entry += 3;
        }
    }

    Organization currentOrganization() const {
        if (m_directory.isTiled()) return Organization::Tiles;
        return m_directory.blockHeight() < m_directory.height ? Organization::Strips : Organization::OneStrip;
    }

    // The qualified call gets round the override of setTileSize, which takes square tiles in
    // multiples of 16 and would misreport stored tiles of 256 by 128.
    TiffDataOrganization storedOrganization() const {
        TiffDataOrganization layout(currentOrganization(), m_dialect);
        if (layout.organization() == Organization::Tiles)
            layout.FormatCodecDataOrganization::setTileSize(int(m_directory.tileWidth),
                                                            int(m_directory.tileHeight));
        if (layout.organization() == Organization::Strips)
            layout.setRowsPerStrip(int(m_directory.rowsPerStrip));
        return layout;
    }

    // Aims at strips of 8 KB, or 100 KB for rows above 8 KB, if that gives at least three full
    // strips. Rows of 300 bytes give 8192 / 300 = 27 rows; a height of 100 keeps them (100 / 27 =
    // 3), a height of 80 falls back to 1.
    int defaultRowsPerStrip(std::uint64_t rowBytes) const {
        const std::uint64_t rows = rowBytes > 1 ? (rowBytes <= 8192 ? 8192 : 102400) / rowBytes : 0;
        return rows > 0 && m_directory.height / rows >= 3 ? int(rows) : 1;
    }

    TiffDataOrganization offeredOrganization() const {
        constexpr std::uint32_t smallestTiledHeight = 256;
        constexpr std::uint64_t smallestTiledRowBits = 2048;
        const int bits = m_directory.pixelBits();
        const int compression = m_directory.compression;
        const std::uint64_t rowBits = std::uint64_t(bits) * m_directory.width;
        const std::uint64_t rowBytes = (rowBits + 7) / 8;
        const bool isTall = m_directory.height >= smallestTiledHeight;
        Organization wanted = currentOrganization();
        // Large images in one strip are steered towards tiles.
        if (wanted == Organization::OneStrip && isTall && rowBits >= smallestTiledRowBits)
            wanted = Organization::Tiles;

        TiffDataOrganization layout(wanted);
        // The codes from CCITT group 3 to LZW; bitonal images in them may stay in one strip
        // whatever their unpacked size.
        const bool staysSmall =
            isBitonal() && compression >= COMPRESSION_CCITTFAX3 && compression <= COMPRESSION_LZW;
        if (!staysSmall && rowBytes * m_directory.height > largestHeldStrip) {
            layout.bar(Organization::OneStrip);
            wanted = Organization::Strips;
        }
        int rows = defaultRowsPerStrip(rowBytes);
        if (bits == 16 || (bits == 32 && m_directory.samples == 1) ||
            (m_directory.bits > 1 && m_directory.bits < 8)) {
            layout.bar(Organization::Tiles);
            if (wanted == Organization::Tiles) wanted = Organization::Strips;
        } else if (compression == COMPRESSION_JPEG) {
            if (!isTall) layout.bar(Organization::Strips);
            rows = std::max(rows, 8);
            wanted = Organization::OneStrip;
        }
        // Comes after the bars, because a barred organization is refused here. A JPEG image too
        // large for one strip therefore does not get the OneStrip wanted above.
        layout.setOrganization(wanted);
        layout.setDefaultRowsPerStrip(rows);
        // These sizes keep an unpacked tile within 64 KB: 512 * 512 / 8 is 32 KB, 128 * 128 * 4 is
        // 64 KB.
        if (bits == 1) layout.setDefaultTileSize(512, 512);
        if (bits == 4 || bits == 8) layout.setDefaultTileSize(256, 256);
        if (bits == 24 || bits == 32) layout.setDefaultTileSize(128, 128);
        return layout;
    }

    // A write frame offers each kind with its default text; a read frame skips those without a
    // tag.
    void addTexts() {
        for (const TiffText::Kind& kind : TiffText::kinds()) {
            TiffText text(kind.index, m_dialect);
            if (!m_options.isForWriting) {
                if (!findTag<const char*>(m_tiff, kind.tag)) continue;
                text.setValue(AsciiStringBuffer(tagText(m_tiff, kind.tag).data()));
            }
            m_list.add(text);
        }
    }

    void addSampleRange() {
        const auto minimum = findTag<std::uint16_t>(m_tiff, TIFFTAG_MINSAMPLEVALUE);
        const auto maximum = findTag<std::uint16_t>(m_tiff, TIFFTAG_MAXSAMPLEVALUE);
        // Half a range is not listed. This holds for write frames too, which offer a range just
        // when the directory already has both tags.
        if (!minimum || !maximum) return;
        TiffSampleRange range(m_dialect);
        range.setSampleRange(*minimum, *maximum);
        m_list.add(range);
    }

    // The flags can be combined and the last test wins: a reduced mask (1 + 4) is listed as
    // Reduced. Without flags the result is Unspecified in QB and Ordinary otherwise.
    void addAssociation() {
        const auto type = tagValue<std::uint32_t>(m_tiff, TIFFTAG_SUBFILETYPE);
        TiffAssociation::Code code = isQB() ? TiffAssociation::Unspecified : TiffAssociation::Ordinary;
        if (type & FILETYPE_MASK) code = TiffAssociation::Mask;
        if (type & FILETYPE_PAGE) code = TiffAssociation::Ordinary;
        if (type & FILETYPE_REDUCEDIMAGE) code = TiffAssociation::Reduced;
        m_list.add(TiffAssociation(code, m_dialect));
    }

    TIFF* const m_tiff;
    const TiffDirectory m_directory;
    const TiffListOptions m_options;
    const TiffDialect m_dialect;
    FormatCodecPropertySetIterator& m_list;
};

} // namespace

void readTiffProperties(TIFF* tiff, const TiffListOptions& options, FormatCodecPropertySetIterator& list) {
    ListBuilder(tiff, options, list).build();
}

} // namespace Pictor
