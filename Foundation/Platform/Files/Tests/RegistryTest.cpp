#include "Platform/Files/Registry.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"

#include <cstring>
#include <sys/wait.h>
#include <unistd.h>

TEST(Registry, KeepsTypedValuesUnderNamesOfAnyCase) {
    HKEY key = nullptr;
    DWORD disposition = 0;
    ASSERT_EQ(
        RegCreateKeyExW(HKEY_CURRENT_USER, u"Software\\Product", KEY_READ | KEY_WRITE, &key, &disposition),
        ERROR_SUCCESS);
    EXPECT_EQ(disposition, REG_CREATED_NEW_KEY);
    EXPECT_EQ(RegSetValueExW(key, u"zeta", REG_SZ, u"text", 10), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueExW(key, u"alpha", REG_DWORD, "\1\0\0\0", 4), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueExW(key, u"ZETA", REG_EXPAND_SZ, u"new", 8), ERROR_SUCCESS);

    CString name;
    DWORD type = 0;
    std::string data;
    EXPECT_EQ(RegEnumValueW(key, 0, &name, &type, &data), ERROR_SUCCESS);
    EXPECT_EQ(name, u"zeta");
    EXPECT_EQ(type, REG_EXPAND_SZ);
    EXPECT_EQ(data.size(), 8u);
    EXPECT_EQ(RegEnumValueW(key, 1, &name, &type, &data), ERROR_SUCCESS);
    EXPECT_EQ(name, u"alpha");
    EXPECT_EQ(RegEnumValueW(key, 2, &name, &type, &data), ERROR_NO_MORE_ITEMS);
    EXPECT_EQ(RegDeleteValueW(key, u"Alpha"), ERROR_SUCCESS);
    EXPECT_EQ(RegQueryValueExW(key, u"alpha", &type, &data), ERROR_FILE_NOT_FOUND);
    RegCloseKey(key);

    ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"SOFTWARE\\product", KEY_READ, &key), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueExW(key, u"zeta", REG_DWORD, "\1\0\0\0", 4), ERROR_ACCESS_DENIED);
    RegCloseKey(key);
    EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Software"), ERROR_ACCESS_DENIED);
    EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Software\\Product"), ERROR_SUCCESS);
    EXPECT_EQ(RegEnumKeyExW(HKEY_CURRENT_USER, 0, &name), ERROR_SUCCESS);
    EXPECT_EQ(name, u"Software");
    EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Software"), ERROR_SUCCESS);
}

TEST(Registry, ProcessesThatCountAtOnceLoseNothing) {
    const auto count = [] {
        HKEY key = nullptr;
        if (RegCreateKeyExW(HKEY_CURRENT_USER, u"Statistics", KEY_READ | KEY_WRITE, &key)) return false;
        for (int i = 0; i < 200; ++i) {
            const platform::RegistryUpdate update;
            std::string data;
            DWORD value = 0;
            if (!RegQueryValueExW(key, u"Count", nullptr, &data)) std::memcpy(&value, data.data(), 4);
            ++value;
            if (RegSetValueExW(key, u"Count", REG_DWORD, &value, 4)) return false;
        }
        return RegCloseKey(key) == ERROR_SUCCESS;
    };
    const pid_t child = fork(); // before this process opens the registry
    if (child == 0) _exit(count() ? 0 : 1);
    EXPECT_TRUE(count());
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    HKEY key = nullptr;
    std::string data;
    ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"Statistics", KEY_READ, &key), ERROR_SUCCESS);
    ASSERT_EQ(RegQueryValueExW(key, u"Count", nullptr, &data), ERROR_SUCCESS);
    EXPECT_EQ(data, std::string("\x90\x01\0\0", 4));
    RegCloseKey(key);
}

TEST(Registry, IsReadDuringAnotherProcessUpdateAndWrittenAfterIt) {
    int hasBegun[2], mayEnd[2];
    ASSERT_EQ(pipe(hasBegun) + pipe(mayEnd), 0);
    HKEY key = nullptr;
    char sign = 0;
    const pid_t child = fork(); // before this process opens the registry
    if (child == 0) {
        RegCreateKeyExW(HKEY_CURRENT_USER, u"There", KEY_READ, &key);
        platform::RegistryUpdate update;
        _exit(write(hasBegun[1], &sign, 1) != 1 || read(mayEnd[0], &sign, 1) != 1 || update.commit());
    }
    EXPECT_EQ(read(hasBegun[0], &sign, 1), 1);
    EXPECT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, u"There", KEY_WRITE, &key), ERROR_SUCCESS);
    EXPECT_EQ(write(mayEnd[1], &sign, 1), 1);
    waitpid(child, nullptr, 0);
    EXPECT_EQ(RegSetValueExW(key, u"Count", REG_DWORD, "\1\0\0\0", 4), ERROR_SUCCESS);
    RegCloseKey(key);
}

TEST(Registry, ReportsAFullDiskAndRecovers) {
    HKEY key = nullptr;
    for (const TCHAR* const name : {u"BeforeOpening", u"AfterOpening"}) {
        {
            const FullDisk disk(100);
            EXPECT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, name, KEY_READ, &key), ERROR_DISK_FULL);
        }
        ASSERT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, name, KEY_READ, &key), ERROR_SUCCESS);
        RegCloseKey(key);
    }
}
