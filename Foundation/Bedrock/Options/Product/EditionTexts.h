// The names of each edition, and the resources that hold them.
#pragma once

#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Options/Product/ProductConfiguration.h"

#include <span>

struct EditionTexts {
    AccessProduct product;
    const TCHAR* name;
    AConstResourceId releaseName, preReleaseName, releaseNumber, preReleaseNumber, threeLetters,
        graphicsHardwareURL;

    static std::span<const EditionTexts> all() {
        static constexpr EditionTexts editions[] = {
            {.product = AccessProduct::Ostin,
             .name = u"Ostin",
             .releaseName = {u"Ascii_Bedrock_ReleaseNameOstin", 9491},
             .preReleaseName = {u"Ascii_Bedrock_PrereleaseNameOstin", 9493},
             .releaseNumber = {u"Ascii_Bedrock_ReleaseNumOstin", 9497},
             .preReleaseNumber = {u"Ascii_Bedrock_PrereleaseNumOstin", 9499},
             .threeLetters = {u"Ascii_Bedrock_TlaOstin", 9495},
             .graphicsHardwareURL = {u"IDS_ASCII_GRAPHICS_HARDWARE_URL_Ostin", 2022}},
            {.product = AccessProduct::OstinLT,
             .name = u"OstinLT",
             .releaseName = {u"Ascii_Bedrock_ReleaseNameOstinLT", 9492},
             .preReleaseName = {u"Ascii_Bedrock_PrereleaseNameOstinLT", 9494},
             .releaseNumber = {u"Ascii_Bedrock_ReleaseNumOstinLT", 9498},
             .preReleaseNumber = {u"Ascii_Bedrock_PrereleaseNumOstinLT", 9500},
             .threeLetters = {u"Ascii_Bedrock_TlaOstinLT", 9496},
             .graphicsHardwareURL = {u"IDS_ASCII_GRAPHICS_HARDWARE_URL_OstinLT", 2023}},
        };
        return editions;
    }

    // Null for an invalid edition.
    static const EditionTexts* find(AccessProduct product) {
        for (const EditionTexts& edition : all())
            if (edition.product == product) return &edition;
        return nullptr;
    }
};
