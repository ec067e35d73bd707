#!/usr/bin/env bash
# Sets the machine up, builds the server and starts it with the options given.
# Unless they say otherwise it listens on 127.0.0.1:7777 and keeps its data in ./data.
set -euo pipefail
root=$(dirname "$0")

"$root/scripts/build.sh" release tarnel-server >&2

has_option() {
    local name=$1 argument
    shift
    for argument in "$@"; do
        [[ $argument == "--$name" || $argument == "--$name="* ]] && return 0
    done
    return 1
}

defaults=()
has_option listen "$@" || defaults+=(--listen 127.0.0.1:7777)
has_option storage-dir "$@" || defaults+=(--storage-dir ./data)
exec "$root/build/release/tarnel-server" "${defaults[@]}" "$@"
