# For ./run, ./test and ./bench: installs what a build needs, and builds with only the output that matters.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd -P)
userPath=$PATH
# CMake looks for libraries beside the programs in PATH. Conda and others have a Qt there that lacks the browser.
export PATH=/usr/bin:$PATH

# aptGet COMMAND…: as root, and in English, which updatePackageLists reads
aptGet() {
    local asRoot=()
    [ "$(id -u)" = 0 ] || asRoot=(sudo)
    "${asRoot[@]}" env LC_ALL=C DEBIAN_FRONTEND=noninteractive apt-get -q -o DPkg::Lock::Timeout=600 "$@" 2>&1 </dev/null
}

# updatePackageLists LOG
updatePackageLists() {
    # The system may be updating them itself. That timeout is for the lock of the packages, not for that of the lists.
    for _ in {1..120}; do
        aptGet update >"$1" || true # where one source is dead, the packages may well come from the others
        grep -q '^E: Could not get lock' "$1" || break
        sleep 5
    done
}

# installPackages [LIST]
installPackages() {
    type dpkg-query apt-get >/dev/null 2>&1 || return 0 # not Debian: CMake names what it misses
    local wanted missing
    wanted=$(grep -v '^#' "$root/tools/${1:-packages}")
    missing=$(grep -vxFf <(dpkg-query -W -f '${db:Status-Abbrev}${Package}\n' 2>/dev/null | sed -n 's/^ii *//p') \
        <<<"$wanted" || true)
    [ -n "$missing" ] || return 0
    echo "Installing" $missing
    if [ "$(id -u)" != 0 ] && ! { type sudo >/dev/null 2>&1 && sudo true; }; then
        echo "Only root can install packages, with these commands:"
        echo "    apt-get update"
        echo "    apt-get install --no-install-recommends" $missing
        exit 1
    fi
    local log updateErrors
    log=$(mktemp)
    updatePackageLists "$log"
    updateErrors=$(grep '^[EW]: ' "$log" || true)
    if ! aptGet install -y --no-install-recommends $missing >"$log"; then
        tail -n 20 "$log"
        rm "$log"
        [ -z "$updateErrors" ] || echo "Before that, apt-get update said:"$'\n'"$updateErrors"
        echo "The packages could not be installed."
        exit 1
    fi
    rm "$log"
    touch -c "$root"/build/*/CMakeCache.txt # has ninja call CMake, which finds them
}

# expectOwnFolder FOLDER: makes it, and stops where somebody else has left files that a build would have to replace
expectOwnFolder() {
    local taken=$root/build
    [ -e "$taken" ] || taken=$root
    if [ -w "$taken" ]; then
        mkdir -p "$1"
        # ccache may have made her own files read-only. The list that "sudo cmake --install" leaves may stay. What another
        # build deletes meanwhile has no links.
        [ -n "$(find "$1" -links +0 ! -user $EUID ! -type l ! -writable ! -name 'install_manifest*' -print -quit \
            2>/dev/null)" ] || return 0
    fi
    echo "$taken has files that you may not change, as after a \"sudo ./run\". This gives them back to you:"
    printf '    sudo chown -R %q %q\n' "$(id -un)" "$taken"
    exit 1
}

# Ninja starts two compilers more than there are processors, however little memory is left. Most take half a gigabyte,
# and a few more than that, so one such share stays free.
limitJobs() {
    local memoryFor
    memoryFor=$(awk '/^MemAvailable:/ { print int($2 / 2 ^ 19) - 1 }' /proc/meminfo)
    if ((memoryFor < $(nproc) + 2)); then
        export CMAKE_BUILD_PARALLEL_LEVEL=${CMAKE_BUILD_PARALLEL_LEVEL:-$((memoryFor > 0 ? memoryFor : 1))}
    fi
}

# dropEmptyFiles FOLDER: a power cut leaves empty files of its last half minute, which ninja takes for done. Stamps are
# always empty. They go only with others, as what they stand for may be lost, too.
dropEmptyFiles() {
    [ -n "$(find "$1" -type f -empty ! -name '*stamp' -print -quit)" ] || return 0
    find "$1" -type f -empty -delete
    rm -f "$1/build.ninja" # lets CMake write its files again
}

# dropOldSystemsBuild FOLDER: an upgrade of the system takes away the CMake that made a build, or a library that
# build.ninja names. The new headers may well be older than the objects, so ninja would keep those that were compiled with
# the old ones. The list by which users remove the installed program stays.
dropOldSystemsBuild() {
    local path
    while read -r path; do
        [ -e "$path" ] || { find "$1" -mindepth 1 ! -name 'install_manifest*' -delete; return; }
    done < <({
        sed -n 's/^CMAKE_ROOT:INTERNAL=//p' "$1/CMakeCache.txt"
        tr ' ' '\n' <"$1/build.ninja" | grep -x '/.*\.so[.0-9]*'
    } 2>/dev/null)
}

# build PRESET [TARGET]
build() {
    local folder=$root/build/$1
    expectOwnFolder "$folder"
    installPackages # first, as services that this starts would keep the lock
    # Two builds at once would write the same files.
    exec 8>"$folder.lock"
    flock -n 8 || { echo "Waiting for another build to end." && flock 8; }
    limitJobs
    dropOldSystemsBuild "$folder"
    # What a failed configuration has found may be the fault. In a copy of the project the old files would build the sources
    # of the original, in a moved one none at all.
    if [ ! -f "$folder/build.ninja" ] ||
        [ ! "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)" -ef "$root" ]; then
        rm -rf "$folder"/{build.ninja,CMakeCache.txt,CMakeFiles}
    fi
    dropEmptyFiles "$folder"
    if [ ! -f "$folder/build.ninja" ]; then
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
    exec 8>&- # else the program that starts next keeps the lock
}
