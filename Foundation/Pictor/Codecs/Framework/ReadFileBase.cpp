/*
 * Answers queries about a file and its frames from the stored description and two lists that are
 * filled on first use and then kept. Look-ups by name or id search the file's own properties,
 * while the full enumeration adds the side-cars to a copy of them.
 */
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

FileSpecifier& ReadFileBase::fileSpecifier(FileSpecifier& file, int index) const {
    if (m_files.empty()) return file = m_source.file();
    // A negative index turns into a huge unsigned one, and so gives the first file too.
    return file = m_files[std::size_t(index) < m_files.size() ? std::size_t(index) : 0];
}

void ReadFrameBase::getSize(int& height, int& width) const {
    height = m_description.height;
    width = m_description.width;
}

void ReadFrameBase::getPalette(int count, unsigned char* colors) const {
    std::copy_n(m_description.palette.begin(), 3 * std::clamp(count, 0, paletteSize()), colors);
}

const FormatCodecPropertySetIterator& ReadFrameBase::ownProperties() const {
    if (!m_ownProperties) {
        FormatCodecPropertySetIterator list;
        addProperties(list);
        list.start();
        // Kept only once complete: if `addProperties` throws, the next call starts afresh.
        m_ownProperties = list;
    }
    return *m_ownProperties;
}

const PropertyArray& ReadFrameBase::sideCars() const {
    if (!m_sideCars) {
        // Side-cars are read for the size after orientation, not for the one in the description.
        const Size2i size = orientedSize({m_description.width, m_description.height}, orientation());
        m_sideCars =
            m_description.sideCars ? readSideCars(m_source, size, *m_description.sideCars) : PropertyArray();
    }
    return *m_sideCars;
}

std::unique_ptr<FormatCodecPropertySetIterator> ReadFrameBase::properties() const {
    auto list = std::make_unique<FormatCodecPropertySetIterator>(ownProperties());
    for (int i = 0; i < sideCars().count(); ++i) list->add(sideCars().at(i));
    return list;
}

std::unique_ptr<FormatCodecPropertyInterface> ReadFrameBase::property(const StringBuffer& name) const {
    return copyOf(ownProperties().findByName(name));
}

std::unique_ptr<FormatCodecPropertyInterface> ReadFrameBase::property(int id) const {
    if (id == PropertyId::CodecSpecific) return nullptr;
    const FormatCodecPropertyInterface* const own = ownProperties().findById(id);
    // A correlation that fails the check gives way to the first side-car, but is still returned
    // when there is none.
    if (id != PropertyId::Correlation || validCorrelation(own)) return copyOf(own);
    return copyOf(sideCars().count() > 0 ? sideCars().at(0) : own);
}

} // namespace Pictor
