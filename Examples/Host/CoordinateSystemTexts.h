// Pictor has no texts of its own. These are the ones of which it composes the names of coordinate systems.
#pragma once

#include "Pictor/Codecs/Properties/LocalizedText.h"

#include <map>

// Is Pictor's text provider for as long as it lives.
class CoordinateSystemTexts : public Pictor::TextProviderInterface {
public:
    CoordinateSystemTexts();
    CoordinateSystemTexts(const CoordinateSystemTexts&) = delete;
    CoordinateSystemTexts& operator=(const CoordinateSystemTexts&) = delete;
    ~CoordinateSystemTexts() override;

    bool text(int id, Pictor::StringBuffer& text) override;

private:
    const std::map<int, std::string> m_texts;
    Pictor::TextProviderInterface* const m_previous;
};
