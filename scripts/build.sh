#!/usr/bin/env bash
# Installs the Debian packages that are missing and builds a preset: all of it, or the targets named.
# For the server alone, nothing is installed that only tests and benchmarks need.
#
#     scripts/build.sh release tarnel-server
set -euo pipefail
cd "$(dirname "$0")/.."

server_packages=(
    g++ cmake ninja-build pkg-config ca-certificates
    qt6-base-dev qt6-websockets-dev qt6-image-formats-plugins libqt6svg6
    libsqlite3-dev libssl-dev zlib1g-dev libmd4c-dev libmd4c-html0-dev libzip-dev
    libcurl4-openssl-dev libldap-dev libnghttp2-dev
)

# With the peers that the tests start, and the check of the format. None of these brings a service with it.
test_packages=(
    libgtest-dev libgmock-dev libbenchmark-dev
    python3-aiosmtpd ldap-utils
    clang-format
)
command -v node >/dev/null || test_packages+=(nodejs)

apt_get() {
    local as_root=()
    ((EUID == 0)) || as_root=(sudo)
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get -y --no-install-recommends "$@"
}

install_missing_packages() {
    local package missing=()
    for package; do
        [[ $(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null) == installed ]] || missing+=("$package")
    done
    ((${#missing[@]} > 0)) || return 0
    echo "Installing ${missing[*]}" >&2
    apt_get update
    apt_get install "${missing[@]}"
}

# Installing slapd would set up a directory service, enable it and start it. The tests want only the program,
# so unless the machine has it, its package is unpacked into build/slapd.
unpack_slapd() {
    [[ ! -x /usr/sbin/slapd && ! -d build/slapd ]] || return 0
    echo "Unpacking slapd" >&2
    local download=build/slapd-download
    rm -rf $download
    mkdir -p $download
    apt_get update
    (cd $download && apt-get download slapd)
    apt_get satisfy "$(dpkg-deb --field $download/slapd_*.deb Depends)"
    dpkg-deb --extract $download/slapd_*.deb $download/files
    mv $download/files build/slapd
    rm -r $download
}

# In a container /proc/meminfo tells of the whole machine, of which the container may use only a part.
memory_in_bytes() {
    {
        awk '/^MemTotal:/ { print $2 "000" }' /proc/meminfo
        cat /sys/fs/cgroup/memory.max /sys/fs/cgroup/memory/memory.limit_in_bytes 2>/dev/null || true
    } | grep -x '[0-9]*' | sort -n | sed -n 1p
}

# One compiler a core, but no more than one for each gigabyte of memory.
job_count() {
    local cores gigabytes
    cores=$(nproc)
    gigabytes=$(($(memory_in_bytes) / 1000000000))
    echo $((gigabytes < 1 ? 1 : gigabytes < cores ? gigabytes : cores))
}

preset=$1
shift
is_server_alone=false
[[ $* != tarnel-server ]] || is_server_alone=true

if ! command -v dpkg-query >/dev/null; then
    echo "This is not Debian; going on in the hope that these are installed: ${server_packages[*]}" >&2
    $is_server_alone || echo "And for the tests: ${test_packages[*]} slapd" >&2
elif $is_server_alone; then
    install_missing_packages "${server_packages[@]}"
else
    install_missing_packages "${server_packages[@]}" "${test_packages[@]}"
    unpack_slapd
fi

# Both kinds of build share a folder. The preset switches the tests on, which compiles nothing anew.
if ! $is_server_alone; then
    cmake --preset "$preset"
elif [[ ! -f build/$preset/build.ninja ]]; then
    cmake --preset "$preset" -DTARNEL_TESTS=OFF
fi
cmake --build --preset "$preset" --parallel "${CMAKE_BUILD_PARALLEL_LEVEL:-$(job_count)}" ${1:+--target "$@"}
