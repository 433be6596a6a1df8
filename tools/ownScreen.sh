# For scripts that look at the real program: an X server and a home in $folder, which go when the script ends.
# The program talks neither to the user's desktop nor to a server.
source "$(dirname "${BASH_SOURCE[0]}")/prepare.sh"
installPackages packages-for-a-screen
folder=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; wait; rm -rf "$folder"' EXIT

fail() {
    echo "$1"
    cat "$XDG_DATA_HOME/ZEQ4/zeq4.log" 2>/dev/null || true
    exit 1
}
# await WHAT COMMAND…: until the command succeeds, for a minute at most
await() {
    local deadline=$((SECONDS + 60))
    until "${@:2}" >/dev/null 2>&1; do
        ((SECONDS < deadline)) || fail "Waited in vain for $1."
        sleep 0.1
    done
}

export HOME=$folder XDG_CONFIG_HOME=$folder/config XDG_DATA_HOME=$folder/data XDG_CACHE_HOME=$folder/cache
export XDG_RUNTIME_DIR=$folder/run DBUS_SESSION_BUS_ADDRESS=disabled: ZEQ_ADDRESSES=$folder/addresses.json
export QT_QPA_PLATFORM=xcb LC_ALL=C.UTF-8
mkdir -m 700 "$XDG_RUNTIME_DIR"
echo '{"mapTiles": ""}' >"$ZEQ_ADDRESSES"

Xvfb -displayfd 1 -screen 0 1600x1000x24 -fbdir "$folder" -nolisten tcp -noreset >"$folder/display" 2>/dev/null &
await "the X server" test -s "$folder/display"
DISPLAY=:$(<"$folder/display")
export DISPLAY
