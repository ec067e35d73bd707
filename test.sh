#!/usr/bin/env bash
# Sets the machine up, builds everything and runs all tests.
#
#     ./test.sh             on the release build
#     ./test.sh sanitize    under the address and undefined-behaviour sanitizers
set -euo pipefail
cd "$(dirname "$0")"

preset=${1:-release}
scripts/build.sh "$preset"
ctest --preset "$preset" --parallel "$(nproc)" "${@:2}"
