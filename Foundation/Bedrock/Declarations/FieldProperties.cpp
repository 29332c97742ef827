// What the public classes declare about their layout. One observer of VerifyFieldProperties reports each row,
// in the order of the table.
#include "Bedrock/Archive/Analysis/DDGraph.h"
#include "Bedrock/Archive/Reflection/VerifyFieldProperties.h"
#include "Bedrock/Archive/Values/LongPair.h"
#include "Bedrock/Cloud/AddIns/UpdaterId.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/ExtensibleStorage/ESBlob.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESField.h"
#include "Bedrock/ExtensibleStorage/ESSchema.h"
#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Managers/Events/SelfRegisteringEventObserver.h"
#include "Bedrock/ModelFiles/DocumentVersion.h"
#include "Bedrock/ModelFiles/ProjectIdentity.h"
#include "Bedrock/Properties/Assets/AProperties.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/APropertyList.h"
#include "Bedrock/Properties/Assets/APropertyReference.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/APropertyTime.h"
#include "Bedrock/Properties/Assets/RenderingAsset.h"
#include "Bedrock/Units/AUnits.h"
#include "Bedrock/Units/FormatOptions.h"

namespace {

enum class Blobs { One, Several };

// What a row states about its class. With a size but without isDeclared, as for FormatOptions (26
// and 8), the class counts as free of pointers, while PublicClassesTest skips the comparison with
// the compiler's figures.
struct Layout {
    bool isDeclared = false;
    std::size_t size = 0; // 0 for a class that holds pointers
    std::size_t alignment = 0;
    Blobs blobs = Blobs::One;
};

// The class is held as a function instead of the pointer it returns, so that a Declaration can be
// a compile-time constant. DeclarationObserver calls it when the name or the record is asked for.
struct Declaration {
    const ARuntimeClass* (*runtimeClass)();
    VerifyFieldProperties::OstinClass record; // all but its class
};

// Puts the stated layout and the compiler's sizeof and alignof side by side in one record, so that
// a check can compare them. The default Layout gives no declared size, not pointer-free and a
// single blob. With .size = 16 the class is pointer-free, as 16 is not 0.
template <class T> constexpr Declaration declare(const char* interfaceFile, Layout layout = {}) {
    return {&T::s_GetARunTimeClass,
            {.m_declaresSizeAndAlignment = layout.isDeclared,
             .m_pointerFree = layout.size != 0,
             .m_declaredSize = layout.size,
             .m_declaredAlignment = layout.alignment,
             .m_allowMultipleBlobs = layout.blobs == Blobs::Several,
             .m_interfaceFile = interfaceFile,
             .m_size = sizeof(T),
             .m_alignment = alignof(T)}};
}

// One row of the table as a live observer. Its base class registers it, so a static object is
// enough to answer the event, though not before the managers are initialised: PublicClassesTest
// collects no records until then.
class DeclarationObserver final : public SelfRegisteringEventObserver<VerifyFieldProperties> {
public:
    // Not explicit, so that the rows of g_observers, which are plain Declarations, turn into
    // observers in place.
    DeclarationObserver(const Declaration& declaration) : m_declaration(declaration) {}
    AString getObserverName() const override { return m_declaration.runtimeClass()->getName(); }

private:
    // Completes a copy of the record, since the event can be raised more than once and
    // m_declaration has to stay the constant it was built from.
    void onEvent(VerifyFieldProperties& event) override {
        VerifyFieldProperties::OstinClass record = m_declaration.record;
        record.m_runtimeClass = m_declaration.runtimeClass();
        event.verify(record);
    }

    // Held by value, because a row made by `declare` is a temporary that is gone once the array is
    // built.
    Declaration m_declaration;
};

// Shared by six rows. A GUID takes 4 + 2 + 2 + 8 = 16 bytes and is aligned like its 32-bit first
// member.
constexpr Declaration guidValue = declare<GUIDvalue>("foundation/bedrock/bedrockhandwritten",
                                                     {.isDeclared = true, .size = 16, .alignment = 4});

// The elements are constructed, and so registered, from top to bottom. PublicClassesTest expects
// 34 records and lists the classes with several blobs in this order, so a row that is added,
// removed or moved may need a change there.
DeclarationObserver g_observers[] = {
    declare<AProperties>("foundation/bedrock/aproperties"),
    declare<APropertyBoolean>("foundation/bedrock/apropertyboolean"),
    declare<APropertyDistance>("foundation/bedrock/apropertydistance"),
    declare<APropertyDouble1>("foundation/bedrock/apropertydouble1"),
    declare<APropertyDouble3>("foundation/bedrock/apropertydouble3"),
    declare<APropertyDouble4>("foundation/bedrock/apropertydouble4"),
    declare<APropertyEnum>("foundation/bedrock/apropertyenum"),
    declare<APropertyFloat>("foundation/bedrock/apropertyfloat"),
    declare<APropertyInteger>("foundation/bedrock/apropertyinteger"),
    declare<APropertyList>("foundation/bedrock/apropertylist"),
    declare<APropertyReference>("foundation/bedrock/apropertyreference"),
    declare<APropertyString>("foundation/bedrock/apropertystring"),
    declare<APropertyTime>("foundation/bedrock/apropertytime"),
    declare<AProperty>("foundation/bedrock/aproperty"),
    declare<AUnits>("foundation/bedrock/aunits"),
    declare<AddInId>("foundation/bedrock/api/addinid",
                     {.isDeclared = true, .size = 16, .alignment = 4, .blobs = Blobs::Several}),
    declare<DDGraphSerializable>("foundation/bedrock/archive/ddgraph", {.blobs = Blobs::Several}),
    declare<DocumentVersion>("foundation/bedrock/uniquedocumentversionidentifier",
                             {.isDeclared = true, .size = 20, .alignment = 4, .blobs = Blobs::Several}),
    declare<ESBlob>("foundation/bedrock/extensiblestorage/esblob"),
    declare<ESEntity>("foundation/bedrock/extensiblestorage/esentity", {.blobs = Blobs::Several}),
    declare<ESField>("foundation/bedrock/extensiblestorage/esfield", {.blobs = Blobs::Several}),
    declare<ESSchema>("foundation/bedrock/extensiblestorage/esschema", {.blobs = Blobs::Several}),
    declare<FormatOptions>("foundation/bedrock/formatoptions",
                           {.size = 26, .alignment = 8, .blobs = Blobs::Several}),
    guidValue, // as a field of AddInId
    guidValue, // as a field of ESField
    guidValue, // as a field of ESSchema
    guidValue, // as a field of ProjectIdentity
    guidValue, // as a field of DocumentVersion
    guidValue, // as a field of UpdaterId
    declare<LongPair>("foundation/bedrock/longpair", {.blobs = Blobs::Several}),
    declare<Outline>("foundation/bedrock/outline", {.isDeclared = true, .size = 48, .alignment = 8}),
    declare<ProjectIdentity>("foundation/bedrock/projectidentity", {.blobs = Blobs::Several}),
    declare<RenderingAsset>("foundation/bedrock/renderingasset"),
    declare<UpdaterId>("foundation/bedrock/api/updaterid",
                       {.isDeclared = true, .size = 32, .alignment = 4, .blobs = Blobs::Several}),
};

} // namespace
