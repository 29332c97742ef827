#include "Bedrock/Options/Product/OptionalFunctionalityManager.h"

#include "Platform/System/Services.h"
#include "Testing/PrintText.h"

using namespace Corvanta::Platform;

namespace {

std::vector<AString> g_deleted;

class Service : public Core::IService {
public:
    Service(const AString& name, const AString& helper) : m_name(name), m_helper(helper) {}
    ~Service() override {
        g_deleted.push_back(m_name);
        OptionalFunctionalityManager::deleteService(m_helper);
    }
    Core::WString name() const override { return m_name.astr(); }

private:
    AString m_name, m_helper;
};

struct Module : OptionalFunctionalityManager {
    static void use(const TCHAR* name, const TCHAR* helper = u"unknown") {
        Core::ServiceProvider::defaultProvider().registerService(name, new Service(name, helper));
        rememberService(name);
    }
};

} // namespace

TEST(OptionalFunctionalityManager, DeletesEachServiceOnceThoughOneDeletesAnother) {
    OptionalFunctionalityManager::initialize();
    Module::use(u"a", /*helper=*/u"b");
    for (const TCHAR* name : {u"b", u"c", u"d"}) Module::use(name);
    OptionalFunctionalityManager::deleteService(u"d");
    OptionalFunctionalityManager::terminate();
    EXPECT_EQ(g_deleted, (std::vector<AString>{u"d", u"a", u"b", u"c"}));
    EXPECT_FALSE(Runtime::RuntimeExtensionFramework::isInitialized());
}
