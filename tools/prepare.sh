# For ./run, ./test and ./bench: installs what a build needs, and builds with only the output that matters.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# installPackages [LIST]
installPackages() {
    command -v dpkg-query apt-get >/dev/null || return 0 # not Debian: CMake names what it misses
    local wanted missing
    wanted=$(grep -v '^#' "$root/tools/${1:-packages}")
    missing=$(comm -23 <(sort <<<"$wanted") \
        <(dpkg-query -W -f '${db:Status-Abbrev}${Package}\n' 2>/dev/null | sed -n 's/^ii *//p' | sort -u))
    [ -n "$missing" ] || return 0
    echo "Installing" $missing
    local asRoot=()
    [ "$(id -u)" = 0 ] || asRoot=(sudo)
    local log
    log=$(mktemp)
    if ! { "${asRoot[@]}" apt-get update -q &&
        "${asRoot[@]}" env DEBIAN_FRONTEND=noninteractive \
            apt-get install -qy --no-install-recommends $missing; } >"$log" 2>&1 </dev/null; then
        tail -n 20 "$log"
        rm "$log"
        echo "The packages could not be installed."
        exit 1
    fi
    rm "$log"
    rm -f "$root"/build/*/build.ninja # lets CMake find them
}

# build PRESET [TARGET]
build() {
    local folder=$root/build/$1
    installPackages
    if [ ! -f "$folder/build.ninja" ]; then
        mkdir -p "$folder"
        (cd "$root" && cmake --preset "$1") >"$folder/configure.log" 2>&1 || {
            cat "$folder/configure.log"
            exit 1
        }
    fi
    # A terminal gets the one line that ninja keeps rewriting, a log only what went wrong.
    if [ -t 1 ]; then
        cmake --build "$folder" --target "${2:-all}"
    else
        cmake --build "$folder" --target "${2:-all}" -- --quiet 2>&1 |
            { grep -vE '^-- |^ninja: no work to do' || true; }
    fi
}
