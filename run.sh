#!/usr/bin/env bash
# Sets the machine up, builds the server and starts it with the options given.
# Unless they say otherwise it listens on 127.0.0.1:7777 and keeps its data in ./data.
set -euo pipefail
root=$(dirname "$0")

"$root/scripts/build.sh" release tarnel-server >&2

# Of an option that is given twice, the server takes the later value.
exec "$root/build/release/tarnel-server" --listen 127.0.0.1:7777 --storage-dir ./data "$@"
