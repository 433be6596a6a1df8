#!/usr/bin/env bash
# program.sh COMMAND…: has the program bring rides into a library of its own, kills it on the way, and looks
# whether they are all there.
set -euo pipefail
folder=$(mktemp -d)
program=
trap '[ -z "$program" ] || kill -KILL "$program" 2>/dev/null || true; rm -rf "$folder"' EXIT

# Its data and its documents, wherever this user keeps his own.
export XDG_CONFIG_HOME=$folder/config XDG_DATA_HOME=$folder/data
mkdir "$XDG_CONFIG_HOME"
echo "XDG_DOCUMENTS_DIR=\"$folder/documents\"" >"$XDG_CONFIG_HOME/user-dirs.dirs"

fail() {
    echo "$1"
    cat "$folder"/output "$XDG_DATA_HOME"/ZEQ4/zeq4.log 2>/dev/null || true
    exit 1
}
expect() { # COUNT TEXT: so many lines of the output hold the text
    [ "$(grep -c "$2" "$folder/output")" = "$1" ] || fail "Not $1 files \"$2\":"
}
workouts() {
    find "$folder/documents" -path '*/20*/*.zeq4' | wc -l
}

rides=()
for day in 1 2 3; do
    rides+=("$folder/ride $day.tcx")
    awk -v day=$day 'BEGIN {
        start = "2021-06-0" day "T08:00:00Z"
        print "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Id>" start "</Id>"
        print "<Lap StartTime=\"" start "\"><Track>"
        for (second = 0; second < 1200; ++second)
            printf "<Trackpoint><Time>2021-06-0%dT08:%02d:%02dZ</Time><HeartRateBpm><Value>%d</Value>" \
                "</HeartRateBpm></Trackpoint>\n", day, second / 60, second % 60, 100 + second * day % 70
        print "</Track></Lap></Activity></Activities></TrainingCenterDatabase>"
    }' >"${rides[-1]}"
done

"$@" "${rides[@]}" >"$folder/output" || fail "The import failed:"
expect 3 "imported as"
"$@" "${rides[@]}" >"$folder/output" || fail "The second import failed:"
expect 3 "already in the library"
[ "$(workouts)" = 3 ] || fail "There are $(workouts) workouts:"

for pause in 0 0.02 0.05 0.1 0.2; do
    rm -rf "$XDG_DATA_HOME" "$folder/documents"
    "$@" "${rides[@]}" >"$folder/output" &
    program=$!
    lock=$XDG_DATA_HOME/ZEQ4/zeq4.lock
    until [ -e "$lock" ] || ! kill -0 $program 2>/dev/null; do sleep 0.01; done
    sleep $pause
    if kill -STOP $program 2>/dev/null && ! flock -n "$lock" true; then
        "$@" 2>"$folder/output" && fail "Two of them ran at once:"
        expect 1 "already running"
    fi
    kill -KILL $program 2>/dev/null || true
    wait $program 2>/dev/null || true
    program=
    "$@" "${rides[@]}" >"$folder/output" || fail "The import after a crash failed:"
    [ "$(workouts)" = 3 ] || fail "After a crash there are $(workouts) workouts:"
done
