# What `./run`, `./test` and the configure step share: install the packages that are missing, then configure and build a
# preset.

say() { printf '\n== %s\n' "$*"; }

fail() {
    printf '\nFAILED: %s\n' "$*" >&2
    exit 1
}

as_root() {
    if [ "$(id -u)" -eq 0 ]; then
        "$@"
    else
        command -v sudo >/dev/null || fail "there is no sudo to run: $*"
        sudo "$@"
    fi
}

install_packages() {
    local wanted missing=() package
    wanted=$(sed -e 's/#.*//' -e '/^[[:space:]]*$/d' packages.txt)
    for package in $wanted; do
        [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    say "Installing ${missing[*]}"
    as_root apt-get update -qq &&
        as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq -o Dpkg::Use-Pty=0 --no-install-recommends "${missing[@]}" ||
        fail "the packages could not be installed"
}

# Installing valijson's package would bring Qt and POCO (100 MB), which its headers do not need.
unpack_valijson() {
    say "Unpacking libvalijson-dev"
    mkdir -p build/valijson
    (
        cd build/valijson || exit
        apt-get download -qq libvalijson-dev 2>/dev/null || { as_root apt-get update -qq && apt-get download -qq libvalijson-dev; } &&
            dpkg -x libvalijson-dev*.deb .
    ) || fail "libvalijson-dev could not be fetched"
}

# build <preset> [target...]
build() {
    local preset=$1 log
    shift
    install_packages
    mkdir -p build
    log=build/configure-$preset.log
    say "Configuring ($preset)"
    cmake --preset "$preset" >"$log" 2>&1 || { tail -n 30 "$log"; fail "cmake could not configure; all it said is in $log"; }
    say "Building ($preset)"
    export CCACHE_INODECACHE=1 # or the precompiled header, 100 MB, is hashed for every source that uses it
    export CCACHE_BASEDIR=${PWD%/*} CCACHE_DEPEND=1 # so that worktrees beside this one find what it has compiled
    cmake --build --preset "$preset" ${1:+--target "$@"} || fail "the build"
}
