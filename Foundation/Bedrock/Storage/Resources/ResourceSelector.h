// Finds the module and the number of a resource from its `ResourceId`, and loads it.
//
// A descriptor such as "Bitmap_Bedrock_Logo" names a `ResourceType` and the module's project set;
// "String_DEU-View_Title" also asks for a language. Descriptors that begin with "ID", "AFX" or "DESIGN" have
// no type and belong to the application's core: they are searched in the program, then in its extension
// libraries, and last in this library, whose texts therefore serve as defaults.
//
// A room of this library brings its texts in a file named `Texts.def`, which the build finds by itself:
//
//     TEXT(IDS_LOAD_CANCELLED, 39295, u"Loading of %1 was cancelled.")
//
// They are available from the first initialiser on: AString().formatRes(ResourceId(u"IDS_LOAD_CANCELLED",
// 39295), name). Numbers must be unique in the library. A blank or a form (%1!s!) follows each insert.
//
// Once the managers have started, resources can be loaded on any thread. A selector belongs to one thread.
#pragma once

#include "Bedrock/Core/Values/CoreId.h"
#include "Bedrock/Core/Values/Err.h"
#include "Platform/System/Icons.h"

class ARasterImage;
class CBitmap;
class ResourceSymbolBinding;
class ResourceType;

class ResourceSelector {
public:
    static constexpr unsigned NoId = ~0u;

    explicit ResourceSelector(const ResourceId& id) : m_descriptor(id.name()), m_rawId(unsigned(id.id())) {}
    explicit ResourceSelector(const AConstResourceId& id) : ResourceSelector(ResourceId(id)) {}

    unsigned getRawId() const; // NoId for a name that no table holds
    ResourceId getResourceId() const;
    // Returns the first name of the id in its table, else its number; "0" for the null resource.
    AString getDescriptor() const;
    HINSTANCE getResourceInstance() const; // null when the descriptor is not bound to a module
    // Returns the module from which to load the resource as `systemType`, one of the RT_ constants.
    HINSTANCE findResource(UINT systemType) const;

    // Other resources of the same module, such as the controls of a dialog.
    ResourceId getControlId(const AString& name) const;
    ResourceId getControlId(unsigned id) const;
    bool loadNearbyString(unsigned id, CString* text) const;

    // Returns false, and leaves `text` alone, when there is no such string.
    static bool loadString(const ResourceId& id, CString* text);

    // These enlarge the picture by the scale of the display, and return false if it cannot be loaded. The
    // second keeps the color of the top left pixel apart from all others, so that it can stand for
    // transparency.
    static bool loadBitmap(const ResourceId& id, CBitmap* bitmap);
    static bool loadTransparentBitmap(const ResourceId& id, CBitmap* bitmap);
    static bool loadImage(const ResourceId& id, ARasterImage* image);
    // The unscaled size, with the depth of the screen or of the resource; 0 if it cannot be loaded. Outputs
    // may be null.
    static void getOriginalBitmapInfo(const ResourceId& id, LONG* width, LONG* height, int* bitsPerPixel);
    static void getOriginalImageInfo(const ResourceId& id, LONG* width, LONG* height, int* bitsPerPixel);

    // Null when there is no such resource. What is returned lives as long as its module.
    static HICON loadIcon(const ResourceId& id);
    static HICON loadIcon(const ResourceId& id, CButton* button); // returns the button's previous icon
    static HCURSOR loadCursor(const ResourceId& id);
    // `size`, which may be null, receives the number of bytes. The data has no terminating zero.
    static const char* loadResourceAsciiFile(const ResourceId& id, int* size);
    static const unsigned char* loadResourceDataFile(const ResourceId& id, int* size);
    // Either output may be null. A dialog need not have initialisation data.
    static Err loadResourceDialogTemplate(const ResourceId& id, const void** dialogTemplate,
                                          const void** initialization);

    // "IDOK = 1", and with the text "IDOK = 1 (first line)".
    static AString formatResourceIdForDiagnostic(const ResourceId& id, bool withText);
    static AString formatDialogIdForDiagnostic(const ResourceId& id);
    // The journal's form: the first line of the text, enquoted, then " , " and the descriptor.
    static AString formatResourceIdIntoDescriptor(const ResourceId& id);
    static AString formatCoreIdIntoDescriptor(CoreId id);
    static AString getResourceNameFromDescriptor(const AString& text); // takes the descriptor out again
    static AString formatResourceIdIntoHelpTopic(const ResourceId& id);
    static AString formatCoreIdIntoHelpTopic(const CoreId& id);

    // Orders resolved ids by descriptor, then by number; the result is negative, 0 or positive.
    static int safeCompare(const ResourceId& a, const ResourceId& b);
    static ResourceId safeFromUInt(unsigned id);
    static unsigned lookupCommandId(const AString& name);
    static AString lookupCommandName(CoreId id);

private:
    void initialize() const;
    void findBinding() const;
    static const ResourceType* captureType(const AString& descriptor);
    static const void* loadResource(const ResourceId& id, const AString& typeName, int* size);

    // Resolved on first use.
    mutable AString m_descriptor;
    mutable unsigned m_rawId;
    mutable const ResourceSymbolBinding* m_binding = nullptr;
    mutable const ResourceType* m_type = nullptr;
};
