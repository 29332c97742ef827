#include "Bedrock/Archive/Graph/PlainPointerSearch.h"

#include "Bedrock/Archive/Dictionary/AccessPath.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"

#include <list>
#include <unordered_set>

namespace {

using Step = Archive::RefCountedSubscriptedFieldAccessor;

struct Search {
    struct Object {
        const void* address;
        const ARuntimeClass* cls;
        Step::Ptr path;
    };

    void searchObject(const Object& object, const ARuntimeClass* level) {
        if (!level || !level->getDDTable() || isA3PartyObjectClass(level)) return;
        searchObject(object, level->getBaseClass());
        for (const ADDEntry& entry : level->getDDTable()->fields()) {
            if (!entry.IsStorable() || entry.innermostEntry().getDataType() != ADataType::Class) continue;
            const Archive::FieldAccessor field(object.cls, level, &entry);
            Step step(Archive::SubscriptedFieldAccessor(field), object.path);
            searchField(entry, field.access(const_cast<void*>(object.address)), step);
        }
    }

    void searchField(const ADDEntry& entry, void* field, Step& step) {
        if (!entry.IsCollType()) return searchElement(entry, field, step);
        const std::size_t count = entry.getContainerManager()->size(field);
        const SimpleFieldLocation<sizeof(void*)> holder(field);
        Polymorphic<FieldLocation> room;
        FieldLocation& element = *entry.getContainerManager()->begin_(holder, 0, /*lazy=*/false, &room);
        step.accessor().addSubscript(Archive::Subscript(0));
        for (std::size_t i = 0; i < count; ++i, ++element, ++step.accessor())
            searchElement(entry, element.address(), step);
        step.accessor().removeSubscript();
    }

    void searchElement(const ADDEntry& entry, void* element, Step& step) {
        if (entry.IsRecursive()) return searchField(*entry.getSubEntry(), element, step);
        if (!entry.IsPtrType()) return objects.push_back({element, entry.GetRefClass(), new Step(step)});
        void* const* const pointer = static_cast<void* const*>(element);
        if (!entry.IsOwner()) return visit(pointer, [&] { return Archive::AccessPath(&step).debugName(); });
        if (*pointer && owned.insert(*pointer).second)
            objects.push_back(
                {*pointer, Archive::actualClassOf(*pointer, entry.GetRefClass()), new Step(step)});
    }

    const std::function<void(void* const*, const PathOfPointer&)>& visit;
    std::list<Object> objects;
    std::unordered_set<const void*> owned;
};

} // namespace

void forEachPlainPointer(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded,
                         const std::function<void(void* const* pointer, const PathOfPointer& path)>& visit) {
    Search search = {visit, {{root, cls, nullptr}}, {root}};
    if (excluded) search.owned.insert(excluded->begin(), excluded->end());
    for (; !search.objects.empty(); search.objects.pop_front())
        search.searchObject(search.objects.front(), search.objects.front().cls);
}
