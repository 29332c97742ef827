// The small picture of a model that file dialogs show without loading the model. It is stored as an archive
// whose root is a `FilePreview`: in the stream "OstinPreview4.0" of a compound file ("OstinPreview" in old
// ones), or, for a model in its flat form, in the file of the companion folder that the `TopFile` names.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/Graphics/Bitmap.h"

class ARasterImage;
class AString;

class FilePreview : public AObject {
public:
    BEDROCK_PERSISTENT(FilePreview, AObject)

    FilePreview();
    FilePreview(FilePreview&& other) noexcept;
    FilePreview& operator=(FilePreview&& other);
    ~FilePreview() override;

    Owner<ARasterImage> m_pAImage; // may be null
};

// Start and stop the imaging library, which the two functions below need. The calls are counted.
void initializePreview();
void uninitializePreview();

// Both give the caller a bitmap to own and, unless `base64` is null, the picture's stored file in Base64.
// When they return false the outputs are unchanged.
bool bitmapFromFilePreview(FilePreview* preview, HBITMAP* bitmap, AString* base64);
// Fits the picture into `size`, unless that is null or 128 by 128. Throws nothing.
bool prepareFilePreview(const TCHAR* path, HBITMAP* bitmap, const SIZE* size, AString* base64);
