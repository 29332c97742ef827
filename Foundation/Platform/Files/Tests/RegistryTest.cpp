/*
 * Exercises the registry calls against their store, an SQLite database named Registry.db with its
 * "-wal" and "-shm" files. The first tests use one process; later ones fork, either to let two
 * processes compete for the store or to open it afresh after its files were changed. Where a child
 * uses the registry, it is forked before the parent has opened it, since an SQLite connection must
 * not be carried across a fork. Children leave through `_exit`, so they never run on into the
 * parent's part of a test.
 */
#include "Platform/Files/Registry.h"
#include "Platform/Base/Format.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"

#include <cstring>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(Registry, KeepsTypedValuesUnderNamesOfAnyCase) {
    HKEY key = nullptr;
    DWORD disposition = 0;
    ASSERT_EQ(
        RegCreateKeyExW(HKEY_CURRENT_USER, u"Software\\Product", KEY_READ | KEY_WRITE, &key, &disposition),
        ERROR_SUCCESS);
    EXPECT_EQ(disposition, REG_CREATED_NEW_KEY);
    // Sizes are in bytes and include the terminating zero: four letters and the zero, two bytes
    // each, make 10.
    EXPECT_EQ(RegSetValueExW(key, u"zeta", REG_SZ, u"text", 10), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueExW(key, u"alpha", REG_DWORD, "\1\0\0\0", 4), ERROR_SUCCESS);
    // Another spelling of a name replaces the type and data of the existing value, which keeps its
    // first spelling and its place.
    EXPECT_EQ(RegSetValueExW(key, u"ZETA", REG_EXPAND_SZ, u"new", 8), ERROR_SUCCESS);

    CString name;
    DWORD type = 0;
    std::string data;
    // Values are listed in the order in which they were first set, not by name: "zeta" comes
    // before "alpha".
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
    // A key that still has a subkey is not deleted, so the inner key has to go first.
    EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Software"), ERROR_ACCESS_DENIED);
    EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Software\\Product"), ERROR_SUCCESS);
    EXPECT_EQ(RegEnumKeyExW(HKEY_CURRENT_USER, 0, &name), ERROR_SUCCESS);
    EXPECT_EQ(name, u"Software");
    EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Software"), ERROR_SUCCESS);
}

TEST(Registry, IsReadByItsOwnerOnly) {
    // With this mask a file created with mode 0644 would stay readable to everyone, so the mode
    // 0600 below cannot come from the mask.
    umask(022);
    HKEY key = nullptr;
    ASSERT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, u"Product", KEY_READ, &key), ERROR_SUCCESS);
    // Checked while the key is open, because SQLite removes the log and the shared memory file
    // when the last connection closes.
    for (const char* const part : {"", "-wal", "-shm"}) {
        struct stat status = {};
        EXPECT_EQ(stat((platform::stateFolder() + "/Registry.db" + part).c_str(), &status), 0);
        EXPECT_EQ(status.st_mode & 0777, 0600u) << part;
    }
    RegCloseKey(key);
}

TEST(Registry, ProcessesThatCountAtOnceLoseNothing) {
    const auto count = [] {
        HKEY key = nullptr;
        if (RegCreateKeyExW(HKEY_CURRENT_USER, u"Statistics", KEY_READ | KEY_WRITE, &key)) return false;
        for (int i = 0; i < 200; ++i) {
            // Spans the reading and the writing of one round. Without it both processes could read
            // 5 and both write 6, losing one count.
            const platform::RegistryUpdate update;
            std::string data;
            DWORD value = 0;
            // In the first round there is no value yet, the query fails, and counting starts from
            // 0.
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
    // Two processes with 200 rounds each make 400, which is 0x190, stored with the lowest byte
    // first. The explicit length keeps the zeros.
    EXPECT_EQ(data, std::string("\x90\x01\0\0", 4));
    RegCloseKey(key);
}

TEST(Registry, IsReadDuringAnotherProcessUpdateAndWrittenAfterIt) {
    // One pipe tells the parent that the child's update is open, the other tells the child that it
    // may finish.
    int hasBegun[2], mayEnd[2];
    ASSERT_EQ(pipe(hasBegun) + pipe(mayEnd), 0);
    HKEY key = nullptr;
    char sign = 0;
    const pid_t child = fork(); // before this process opens the registry
    if (child == 0) {
        RegCreateKeyExW(HKEY_CURRENT_USER, u"There", KEY_READ, &key);
        platform::RegistryUpdate update;
        // The operands run from left to right: the child reports, waits for the parent, and only
        // then commits.
        _exit(write(hasBegun[1], &sign, 1) != 1 || read(mayEnd[0], &sign, 1) != 1 || update.commit());
    }
    EXPECT_EQ(read(hasBegun[0], &sign, 1), 1);
    // The child made this key before its update began, so opening it here has nothing to write.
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
            // In the first round the disk is already full at this test's first registry call; in
            // the second, a key has been created before. The inner scope ends the shortage before
            // the same call is repeated.
            const FullDisk disk(100);
            EXPECT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, name, KEY_READ, &key), ERROR_DISK_FULL);
        }
        ASSERT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, name, KEY_READ, &key), ERROR_SUCCESS);
        RegCloseKey(key);
    }
}

// Runs the work in a process of its own, since a store is checked when it is opened. Returns its result, up
// to 255.
template <class Work> int resultInProcess(Work work) {
    const pid_t child = fork();
    // An exit status carries only eight bits, hence the limit of 255.
    if (child == 0) _exit(work());
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status);
}

TEST(Registry, ASessionGoesOnInTheStoreThatAnotherOneHasBegun) {
    const std::string store = platform::stateFolder() + "/Registry.db";
    HKEY former = nullptr;
    ASSERT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, u"Former", KEY_WRITE, &former), ERROR_SUCCESS);
    const auto write = [](const TCHAR* name) {
        HKEY key = nullptr;
        return RegCreateKeyExW(HKEY_CURRENT_USER, u"Product", KEY_WRITE, &key) == ERROR_SUCCESS &&
               RegSetValueExW(key, name, REG_SZ, u"x", 4) == ERROR_SUCCESS &&
               RegCloseKey(key) == ERROR_SUCCESS;
    };
    ASSERT_TRUE(write(u"before"));
    // The three files move together and keep their suffixes at the end, since SQLite finds a log
    // by the name of its database plus "-wal".
    for (const char* const part : {"", "-wal", "-shm"})
        std::filesystem::rename(store + part, store + ".damaged" + part);
    EXPECT_TRUE(write(u"after"));
    // This handle's key exists only in the store that was moved away, so writing through it must
    // fail rather than appear to succeed.
    EXPECT_NE(RegSetValueExW(former, u"former", REG_SZ, u"x", 4), ERROR_SUCCESS);
    RegCloseKey(former);
    EXPECT_TRUE(std::filesystem::exists(store));
    sqlite3* other = nullptr;
    ASSERT_EQ(sqlite3_open(store.c_str(), &other), SQLITE_OK);
    // The new store holds the value "after" alone; "before" stayed in the old one.
    EXPECT_EQ(sqlite3_exec(
                  other, "SELECT count(*) FROM data",
                  [](void*, int, char** columns, char**) {
                      EXPECT_STREQ(columns[0], "1");
                      return 0;
                  },
                  nullptr, nullptr),
              SQLITE_OK);
    sqlite3_close(other);
}

TEST(Registry, ADamagedPageCostsOnlyItsOwnValues) {
    // Has to stay within 255, because `countValues` hands its result over as an exit status.
    constexpr int count = 250;
    const auto write = [] {
        HKEY key = nullptr;
        platform::RegistryUpdate update;
        RegCreateKeyExW(HKEY_CURRENT_USER, u"Values", KEY_READ | KEY_WRITE, &key);
        const std::string value(50, 'x');
        for (int i = 0; i < count; ++i)
            if (RegSetValueExW(key, formatText("%d", i), REG_SZ, value.data(), 50) != ERROR_SUCCESS) return 1;
        return int(update.commit());
    };
    const auto countValues = [] {
        HKEY key = nullptr;
        if (RegOpenKeyExW(HKEY_CURRENT_USER, u"Values", KEY_READ, &key) != ERROR_SUCCESS) return 0;
        CString name;
        int found = 0;
        while (RegEnumValueW(key, DWORD(found), &name, nullptr, nullptr) == ERROR_SUCCESS) ++found;
        return found;
    };
    ASSERT_EQ(resultInProcess(write), 0);
    const std::string native = platform::stateFolder() + "/Registry.db";
    sqlite3* connection = nullptr; // the last one to close moves everything from the log into the store
    sqlite3_open(native.c_str(), &connection);
    // SQLite opens files lazily. Without a read, this connection would never touch the log and
    // closing it would move nothing.
    sqlite3_exec(connection, "SELECT * FROM keys", nullptr, nullptr, nullptr);
    sqlite3_close(connection);

    const CString store = platform::fromNative(native);
    const std::string sound = contentOf(store);
    constexpr std::size_t pageSize = 4096;
    int mostlyLost = 0;
    // Each round starts from the sound content, so damage does not add up. It counts what is left,
    // writes all values again and expects all 250 back.
    const auto damage = [&](std::size_t start, std::size_t size, char with = '\0') {
        // A log left from the round before could be replayed over the damage.
        for (const TCHAR* const log : {u"-wal", u"-shm"}) DeleteFileW(store + log);
        writeContent(store, std::string(sound).replace(start, size, size, with));
        // Adds 1 for a round in which fewer than 125 of the 250 values were left.
        mostlyLost += resultInProcess(countValues) < count / 2;
        EXPECT_EQ(resultInProcess(write), 0) << start;
        EXPECT_EQ(resultInProcess(countValues), count) << start;
    };
    for (std::size_t start = 0; start < sound.size(); start += pageSize) damage(start, pageSize);
    damage(sound.size() - pageSize / 4, pageSize / 4); // such a page brings rows without an end
    damage(18, 1, '\3');                               // a header of a later format, which is not written,
    damage(47, 1, '\5');                               // and one which is not read
    EXPECT_EQ(mostlyLost, 3) << "the first page, its header, and the page that leads to all values";
    // After all rounds the copy set aside is still that of the first round, whose first page was
    // zeros. A plain comparison keeps a failure from printing the whole store.
    EXPECT_TRUE(contentOf(store + u".damaged") == std::string(pageSize, '\0') + sound.substr(pageSize));
}
