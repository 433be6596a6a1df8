#!/usr/bin/env bash
# installed.sh BUILD_FOLDER MAKE_LIBRARY: installs the program into a prefix of its own, starts it there on a real X
# server with a ride, and looks at the screen.
source "$(dirname "$0")/../tools/ownScreen.sh"
prefix=$folder/prefix
# Another program has left an index of icons. Desktops look only there until the folder is newer.
icons=$prefix/share/icons/hicolor
mkdir -p "$icons/scalable"
touch "$icons/icon-theme.cache"
touch -d '1 hour ago' "$icons"
chmod -R 2775 "$prefix" # as Debian has /usr/local/share
# Installed as a component, it leaves the list by which users remove the program as it is.
(umask 077 && cmake --install "$1" --prefix "$prefix" --component Unspecified >/dev/null)
hidden=$(find "$prefix" ! -perm -o=r -o -type d ! -perm -o=x)
[ -z "$hidden" ] || fail "Only who has installed them can use $hidden"
[ "$(stat -c %a "$prefix/share")" = 2775 ] || fail "A folder that was there has lost its rights."
desktop-file-validate "$prefix/share/applications/com.zeq4.zeq4.desktop"
[ -z "$(find "$prefix" -type l)" ] || fail "Links would break with the build folder: $(find "$prefix" -type l)"
[ "$icons" -nt "$icons/icon-theme.cache" ] || fail "An old index hides the icon."
for file in lib/zeq4/libzeq4_web.so "share/doc/zeq4/ZEQ4 "{"User Guide","Expression Reference"}.html \
    "share/zeq4/Default Charts-Beginner/Workout/All Channels.zeq4chart" share/mime/packages/com.zeq4.zeq4.xml \
    share/icons/hicolor/scalable/apps/com.zeq4.zeq4.svg share/{mime/mime,applications/mimeinfo}.cache; do
    [ -s "$prefix/$file" ] || fail "$file is not installed."
done

"$2"
awk -v day=14 -f "$root/tests/ride.awk" >"$folder/ride.tcx"
"$prefix/bin/zeq4" "$folder/ride.tcx" >"$folder/output" 2>&1 &
program=$!
await "a window with the ride's title" xdotool search --onlyvisible --name 2021

# The ride has nothing but a heart rate, which the first chart draws in red.
showsHeartRate() {
    (($(import -window root -depth 8 rgb:- | LC_ALL=C grep -aoP '\xE0\x48\x4D' | wc -l) > 500))
}
await "the chart" showsHeartRate

# The desktop's pointer is busy until the program that it has started shows a window. A second start has none.
xev -root -event property >"$folder/events" &
endsBusyPointer() {
    DESKTOP_STARTUP_ID=second "$prefix/bin/zeq4"
    grep -q _NET_STARTUP_INFO "$folder/events"
}
await "the end of the busy pointer" endsBusyPointer
kill -TERM $program
wait $program || fail "It ended with $?."
[ ! -s "$folder/output" ] || fail "It complained: $(<"$folder/output")"
echo "The installed program shows a ride."
