#!/usr/bin/env bash
# Installs the Debian packages that are missing and builds a preset: all of it, or the targets named.
#
#     scripts/build.sh release tarnel-server
set -euo pipefail
cd "$(dirname "$0")/.."

packages=(
    g++ cmake ninja-build pkg-config ca-certificates
    qt6-base-dev qt6-websockets-dev qt6-5compat-dev qt6-image-formats-plugins libqt6svg6
    libsqlite3-dev libssl-dev zlib1g-dev libmd4c-dev libmd4c-html0-dev libzip-dev
    libgtest-dev libgmock-dev libbenchmark-dev
)

install_missing_packages() {
    if ! command -v dpkg-query >/dev/null; then
        echo "This is not Debian; going on in the hope that these are installed: ${packages[*]}" >&2
        return
    fi
    local package missing=() as_root=()
    for package in "${packages[@]}"; do
        [[ $(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null) == installed ]] || missing+=("$package")
    done
    ((${#missing[@]} > 0)) || return 0
    ((EUID == 0)) || as_root=(sudo)
    echo "Installing ${missing[*]}" >&2
    "${as_root[@]}" apt-get update
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}"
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
install_missing_packages
[[ -f build/$preset/build.ninja ]] || cmake --preset "$preset"
cmake --build --preset "$preset" --parallel "${CMAKE_BUILD_PARALLEL_LEVEL:-$(job_count)}" ${1:+--target "$@"}
