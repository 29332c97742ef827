// Saves an object and all that it owns, compressed and checksummed, and loads it again.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/Owner.h"

#include <filesystem>

class ADocument;

// The document decides which schemas apply to add-ins' data in the model: see AddInData.cpp.
void saveModel(const AObject& root, const std::filesystem::path& path, ADocument* document = nullptr);

// Both return null after telling the user why. They also name the classes that this program lacks: saving
// the model would lose their objects.
Owner<AObject> loadModel(const std::filesystem::path& path, const ARuntimeClass* expected);
template <class T> Owner<T> loadModel(const std::filesystem::path& path) {
    return Owner<T>(static_cast<T*>(loadModel(path, T::s_GetARunTimeClass()).relinquish()));
}
