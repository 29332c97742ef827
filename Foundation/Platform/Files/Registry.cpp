#include "Platform/Files/Registry.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/DamagedFile.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileLock.h"
#include "Platform/Files/FileReplacement.h"

#include <fcntl.h>
#include <map>
#include <memory>
#include <mutex>
#include <sqlite3.h>
#include <string_view>
#include <utility>

struct RegistryKey {
    Int64 id;
    DWORD access;
    int store; // the value of g_leftStores when it was opened
};

namespace {

// One connection a process, for one call at a time.
std::recursive_mutex& storeLock() {
    static NeverDestroyed<std::recursive_mutex> lock;
    return *lock;
}

constexpr const char* connectionSettings = R"(
    PRAGMA synchronous = NORMAL;
    PRAGMA foreign_keys = ON;
)";

constexpr const char* schema = R"(
    PRAGMA journal_mode = WAL;
    BEGIN IMMEDIATE;
    CREATE TABLE IF NOT EXISTS keys (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        parent INTEGER REFERENCES keys,
        name TEXT NOT NULL COLLATE NOCASE,
        UNIQUE (parent, name));
    CREATE TABLE IF NOT EXISTS data (
        id INTEGER PRIMARY KEY,
        key INTEGER NOT NULL REFERENCES keys ON DELETE CASCADE,
        name TEXT NOT NULL COLLATE NOCASE,
        type INTEGER NOT NULL,
        content BLOB NOT NULL,
        UNIQUE (key, name));
    INSERT OR IGNORE INTO keys VALUES (1, NULL, 'CLASSES_ROOT'), (2, NULL, 'CURRENT_USER'), (3, NULL, 'LOCAL_MACHINE');
    COMMIT;
)";

// Takes an extended result code.
DWORD errorOf(int result) {
    if (result == SQLITE_OK) return ERROR_SUCCESS;
    if (result == SQLITE_FULL || result == SQLITE_IOERR_WRITE || result == SQLITE_IOERR_SHMSIZE)
        return ERROR_DISK_FULL;
    return (result & 0xFF) == SQLITE_BUSY ? ERROR_SHARING_VIOLATION : ERROR_ACCESS_DENIED;
}

int execute(sqlite3* connection, const char* text) {
    return sqlite3_exec(connection, text, nullptr, nullptr, nullptr);
}

// A page that a crash of the system has left empty would otherwise show only when it is needed.
int check(sqlite3* connection) {
    const auto read = [](void* isSound, int, char** columns, char**) {
        *static_cast<bool*>(isSound) = columns[0] == std::string_view("ok");
        return 0;
    };
    bool isSound = false;
    const int result = sqlite3_exec(connection, "PRAGMA quick_check(1)", read, &isSound, nullptr);
    return result == SQLITE_OK && !isSound ? SQLITE_CORRUPT : result;
}

// An extended code of our own: a damaged header claims a later format, which SQLite reads but does not write.
constexpr int onlyReadable = SQLITE_CORRUPT | 0xFF << 8;

// Writes only when the tables are missing: another process may be in the middle of a long update.
int prepare(sqlite3* connection) {
    sqlite3_extended_result_codes(connection, true);
    sqlite3_busy_timeout(connection, 2000);
    const int isFileReadOnly = sqlite3_db_readonly(connection, "main"); // the header is not read yet
    if (const int failure = execute(connection, connectionSettings)) return failure;
    if (const int failure = check(connection)) return failure;
    const int result = execute(connection, "SELECT 1 FROM keys, data LIMIT 0");
    if (result == SQLITE_ERROR) return execute(connection, schema);
    const bool canOnlyBeRead = sqlite3_db_readonly(connection, "main") != isFileReadOnly;
    return result == SQLITE_OK && canOnlyBeRead ? onlyReadable : result;
}

// Leaves `connection` null on failure, unless the store is `onlyReadable`.
int openStore(const std::string& path, sqlite3*& connection) {
    // Only the user may read a new store. SQLite gives the same rights to the files beside it.
    platform::Descriptor(open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600));
    const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX;
    int result = sqlite3_open_v2(path.c_str(), &connection, flags, nullptr);
    if (result == SQLITE_OK) result = prepare(connection);
    if (result != SQLITE_OK && result != onlyReadable) sqlite3_close(std::exchange(connection, nullptr));
    return result;
}

// Copies the rows of a table that can still be read. A query ends at the first damaged page, so each row has
// its own.
void salvage(sqlite3* damaged, sqlite3* connection, const char* select, const char* insert) {
    constexpr int mostMissingIds = 10'000;
    sqlite3_stmt *next = nullptr, *copy = nullptr;
    sqlite3_prepare_v2(damaged, select, -1, &next, nullptr);
    sqlite3_prepare_v2(connection, insert, -1, &copy, nullptr);
    Int64 id = 0;
    for (int missing = 0; next && copy && missing < mostMissingIds;) {
        sqlite3_bind_int64(next, 1, id);
        const int result = sqlite3_step(next);
        if (result == SQLITE_DONE) break;
        // A damaged page may bring an earlier row again and again.
        const bool isNext = result == SQLITE_ROW && sqlite3_column_int64(next, 0) > id;
        if (isNext) {
            for (int column = 0; column < sqlite3_column_count(next); ++column)
                sqlite3_bind_value(copy, column + 1, sqlite3_column_value(next, column));
            sqlite3_step(copy);
            sqlite3_reset(copy);
        }
        missing = isNext ? 0 : missing + 1;
        id = isNext ? sqlite3_column_int64(next, 0) : id + 1;
        sqlite3_reset(next);
    }
    sqlite3_finalize(next);
    sqlite3_finalize(copy);
}

// Begins a new store with what can still be read of the one that was set aside.
int replaceStore(const std::string& path, const std::string& keptAs, sqlite3*& connection) {
    for (const char* const companion : {"-wal", "-shm"})
        platform::renameFile(path + companion, keptAs + companion, /*mayReplace=*/true);
    const int result = openStore(path, connection);
    sqlite3* damaged = nullptr;
    if (connection &&
        sqlite3_open_v2(keptAs.c_str(), &damaged, SQLITE_OPEN_READWRITE, nullptr) == SQLITE_OK) {
        execute(connection, "BEGIN IMMEDIATE");
        // The index of the keys has all of them once more.
        salvage(damaged, connection,
                "SELECT * FROM keys INDEXED BY sqlite_autoindex_keys_1 WHERE id > ? ORDER BY id LIMIT 1",
                "INSERT OR IGNORE INTO keys VALUES (?, ?, ?)");
        salvage(damaged, connection, "SELECT * FROM keys WHERE id > ? ORDER BY id LIMIT 1",
                "INSERT OR IGNORE INTO keys VALUES (?, ?, ?)");
        salvage(damaged, connection, "SELECT * FROM data WHERE id > ? ORDER BY id LIMIT 1",
                "INSERT OR IGNORE INTO data VALUES (?, ?, ?, ?, ?)");
        execute(connection, "COMMIT");
    }
    sqlite3_close(damaged);
    return result;
}

constinit int g_openResult = SQLITE_OK;
constinit sqlite3* g_connection = nullptr;
constinit int g_leftStores = 0; // see leaveMovedStore

// Null, with g_openResult set, when the store cannot be opened; the next call tries again.
sqlite3* store() {
    if (g_connection) return g_connection;
    const std::string path = platform::stateFolder() + "/Registry.db";
    platform::DamagedFile damaged(path);
    // Two processes that make the store at once would meet half of it.
    const platform::Descriptor folder(
        open(platform::stateFolder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const platform::FileLock turn(folder.get(), LOCK_EX);
    g_openResult = openStore(path, g_connection);
    const int kind = g_openResult & 0xFF;
    const bool isDamaged = kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB || kind == SQLITE_ERROR;
    if (isDamaged && damaged.setAside()) {
        sqlite3_close(std::exchange(g_connection, nullptr));
        g_openResult = replaceStore(path, damaged.keptAs(), g_connection);
    }
    return g_connection;
}

struct Blob {
    const void* data;
    DWORD size;
};

// Compiled once for each text, which is a literal.
class Statement {
public:
    template <class... Values>
    explicit Statement(const char* text, const Values&... values)
        : m_text(text), m_statement(std::exchange(compiled()[text], nullptr)) {
        if (!m_statement &&
            (!store() || sqlite3_prepare_v2(store(), text, -1, &m_statement, nullptr) != SQLITE_OK))
            return;
        int position = 0;
        (bind(++position, values), ...);
    }
    ~Statement() {
        sqlite3_reset(m_statement);
        std::swap(compiled()[m_text], m_statement);
        sqlite3_finalize(m_statement); // another one of the text, if it was in use twice
    }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;

    // A process that finds the store damaged sets it aside and begins a new one, which then holds for all.
    // Call this before keys are opened and anything is written, while no statement is in use.
    static void leaveMovedStore() {
        int hasMoved = 0;
        if (!g_connection || !sqlite3_get_autocommit(g_connection)) return;
        sqlite3_file_control(g_connection, "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
        if (!hasMoved) return;
        for (auto& [text, statement] : compiled()) sqlite3_finalize(std::exchange(statement, nullptr));
        sqlite3_close(std::exchange(g_connection, nullptr));
        ++g_leftStores;
    }

    bool hasRow() { return step() == SQLITE_ROW; }
    // For a statement that changes a row; without one to change it returns "not found".
    DWORD run() {
        const int result = step();
        if (result != SQLITE_DONE) return errorOf(result);
        return sqlite3_changes(store()) ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND;
    }

    Int64 integer(int column) { return sqlite3_column_int64(m_statement, column); }
    std::string bytes(int column) {
        const void* const data = sqlite3_column_blob(m_statement, column);
        return std::string(static_cast<const char*>(data),
                           data ? std::size_t(sqlite3_column_bytes(m_statement, column)) : 0);
    }

private:
    static std::map<const char*, sqlite3_stmt*>& compiled() {
        static NeverDestroyed<std::map<const char*, sqlite3_stmt*>> statements;
        return *statements;
    }
    int step() {
        if (m_statement) return sqlite3_step(m_statement);
        return g_openResult != SQLITE_OK ? g_openResult : SQLITE_CANTOPEN;
    }
    void bind(int position, Int64 value) { sqlite3_bind_int64(m_statement, position, value); }
    void bind(int position, const std::string& text) {
        sqlite3_bind_text(m_statement, position, text.data(), int(text.size()), SQLITE_TRANSIENT);
    }
    void bind(int position, const Blob& blob) {
        if (blob.size)
            sqlite3_bind_blob(m_statement, position, blob.data, int(blob.size), SQLITE_TRANSIENT);
        else
            sqlite3_bind_zeroblob(m_statement, position, 0);
    }

    const char* const m_text;
    sqlite3_stmt* m_statement;
};

// The keys that the root handles stand for, by the handle's value. Guarded by storeLock().
constinit RegistryKey g_roots[] = {
    {0, ~DWORD(0), 0}, {1, ~DWORD(0), 0}, {2, ~DWORD(0), 0}, {3, ~DWORD(0), 0}};

RegistryKey recordOf(HKEY key) {
    const auto root = reinterpret_cast<std::uintptr_t>(key);
    RegistryKey record = root < std::size(g_roots) ? g_roots[root] : *key;
    // In another store the number may be that of another program's key, unless it is a root.
    if (record.id >= Int64(std::size(g_roots)) && record.store != g_leftStores) record.id = 0;
    return record;
}

// What the handle may do, told before anything is done.
DWORD refusal(HKEY key, DWORD access) {
    if (!key) return ERROR_INVALID_HANDLE;
    return (recordOf(key).access & access) == access ? ERROR_SUCCESS : ERROR_ACCESS_DENIED;
}

// Calls `take` with each name of a path, until it returns an error.
template <class Take> DWORD walk(std::u16string_view path, Take take) {
    while (!path.empty()) {
        const std::size_t end = std::min(path.find(u'\\'), path.size());
        const DWORD error = end ? take(platform::utf8(path.substr(0, end))) : DWORD(ERROR_SUCCESS);
        if (error) return error;
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return ERROR_SUCCESS;
}

DWORD findKey(Int64& key, const std::string& name) {
    Statement found("SELECT id FROM keys WHERE parent = ? AND name = ?", key, name);
    if (!found.hasRow()) return ERROR_FILE_NOT_FOUND;
    key = found.integer(0);
    return ERROR_SUCCESS;
}

HKEY handleOf(Int64 id, DWORD access) {
    return std::make_unique<RegistryKey>(RegistryKey{id, access, g_leftStores}).release();
}

} // namespace

DWORD RegOpenKeyExW(HKEY parent, const TCHAR* path, DWORD access, HKEY* key) {
    const std::lock_guard lock(storeLock());
    Statement::leaveMovedStore();
    if (!parent) return ERROR_INVALID_HANDLE;
    Int64 id = recordOf(parent).id;
    const DWORD error = walk(path, [&](const std::string& name) { return findKey(id, name); });
    if (!error) *key = handleOf(id, access);
    return error;
}

DWORD RegCreateKeyExW(HKEY parent, const TCHAR* path, DWORD access, HKEY* key, DWORD* disposition) {
    const std::lock_guard lock(storeLock());
    if (!parent) return ERROR_INVALID_HANDLE;
    if (RegOpenKeyExW(parent, path, access, key) == ERROR_SUCCESS) { // without waiting for writers
        if (disposition) *disposition = REG_OPENED_EXISTING_KEY;
        return ERROR_SUCCESS;
    }
    platform::RegistryUpdate update;
    Int64 id = recordOf(parent).id;
    bool isNew = false;
    const DWORD error = walk(path, [&](const std::string& name) {
        if (!findKey(id, name)) return DWORD(ERROR_SUCCESS);
        if (const DWORD refused = refusal(parent, KEY_CREATE_SUB_KEY)) return refused;
        isNew = true;
        const DWORD failed = Statement("INSERT INTO keys (parent, name) VALUES (?, ?)", id, name).run();
        return failed ? failed : findKey(id, name);
    });
    if (error) return error;
    if (const DWORD failure = update.commit()) return failure;
    if (disposition) *disposition = isNew ? REG_CREATED_NEW_KEY : REG_OPENED_EXISTING_KEY;
    *key = handleOf(id, access);
    return ERROR_SUCCESS;
}

DWORD RegCloseKey(HKEY key) {
    if (!key) return ERROR_INVALID_HANDLE;
    if (reinterpret_cast<std::uintptr_t>(key) > 3) delete key;
    return ERROR_SUCCESS;
}

DWORD RegOverridePredefKey(HKEY root, HKEY replacement) {
    const auto index = reinterpret_cast<std::uintptr_t>(root);
    if (!root || index >= std::size(g_roots)) return ERROR_INVALID_HANDLE;
    const std::lock_guard lock(storeLock());
    g_roots[index] = {replacement ? recordOf(replacement).id : Int64(index), ~DWORD(0), g_leftStores};
    return ERROR_SUCCESS;
}

DWORD RegDeleteKeyW(HKEY parent, const TCHAR* path) {
    const std::lock_guard lock(storeLock());
    Statement::leaveMovedStore();
    if (!parent || !*path) return ERROR_INVALID_HANDLE;
    Int64 id = recordOf(parent).id;
    const DWORD error = walk(path, [&](const std::string& name) { return findKey(id, name); });
    return error ? error
                 : Statement("DELETE FROM keys WHERE id = ?", id)
                       .run(); // the store refuses while others refer to it
}

DWORD RegQueryValueExW(HKEY key, const TCHAR* name, DWORD* type, std::string* data) {
    const std::lock_guard lock(storeLock());
    if (const DWORD refused = refusal(key, KEY_QUERY_VALUE)) return refused;
    Statement found("SELECT type, content FROM data WHERE key = ? AND name = ?", recordOf(key).id,
                    platform::utf8(name));
    if (!found.hasRow()) return ERROR_FILE_NOT_FOUND;
    if (type) *type = DWORD(found.integer(0));
    if (data) *data = found.bytes(1);
    return ERROR_SUCCESS;
}

DWORD RegSetValueExW(HKEY key, const TCHAR* name, DWORD type, const void* data, DWORD size) {
    const std::lock_guard lock(storeLock());
    Statement::leaveMovedStore();
    if (const DWORD refused = refusal(key, KEY_SET_VALUE)) return refused;
    return Statement("INSERT INTO data (key, name, type, content) VALUES (?, ?, ?, ?) "
                     "ON CONFLICT (key, name) DO UPDATE SET type = excluded.type, content = excluded.content",
                     recordOf(key).id, platform::utf8(name), Int64(type), Blob{data, size})
        .run();
}

DWORD RegDeleteValueW(HKEY key, const TCHAR* name) {
    const std::lock_guard lock(storeLock());
    Statement::leaveMovedStore();
    if (const DWORD refused = refusal(key, KEY_SET_VALUE)) return refused;
    return Statement("DELETE FROM data WHERE key = ? AND name = ?", recordOf(key).id, platform::utf8(name))
        .run();
}

DWORD RegEnumKeyExW(HKEY key, DWORD index, CString* name) {
    const std::lock_guard lock(storeLock());
    if (const DWORD refused = refusal(key, KEY_ENUMERATE_SUB_KEYS)) return refused;
    Statement found("SELECT name FROM keys WHERE parent = ? ORDER BY id LIMIT 1 OFFSET ?", recordOf(key).id,
                    Int64(index));
    if (!found.hasRow()) return ERROR_NO_MORE_ITEMS;
    *name = CString(found.bytes(0).c_str());
    return ERROR_SUCCESS;
}

DWORD RegEnumValueW(HKEY key, DWORD index, CString* name, DWORD* type, std::string* data) {
    const std::lock_guard lock(storeLock());
    if (const DWORD refused = refusal(key, KEY_QUERY_VALUE)) return refused;
    Statement found("SELECT name, type, content FROM data WHERE key = ? ORDER BY id LIMIT 1 OFFSET ?",
                    recordOf(key).id, Int64(index));
    if (!found.hasRow()) return ERROR_NO_MORE_ITEMS;
    *name = CString(found.bytes(0).c_str());
    if (type) *type = DWORD(found.integer(1));
    if (data) *data = found.bytes(2);
    return ERROR_SUCCESS;
}

platform::RegistryUpdate::RegistryUpdate() {
    storeLock().lock();
    Statement::leaveMovedStore();
    m_isOutermost =
        store() && sqlite3_get_autocommit(store()) && execute(store(), "BEGIN IMMEDIATE") == SQLITE_OK;
}

platform::RegistryUpdate::~RegistryUpdate() {
    commit();
    storeLock().unlock();
}

DWORD platform::RegistryUpdate::commit() {
    if (!std::exchange(m_isOutermost, false)) return ERROR_SUCCESS;
    const int result = execute(store(), "COMMIT");
    if (result != SQLITE_OK) execute(store(), "ROLLBACK");
    return errorOf(result);
}
