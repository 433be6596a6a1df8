#!/usr/bin/env bash
# program.sh MAKE_LIBRARY COMMAND…: starts the real program on a screen that nobody sees, has it bring rides
# into a library of its own, kills it on the way, and looks whether they are all there.
set -euo pipefail
makeLibrary=$1
shift
command=("$@")
folder=$(mktemp -d)
trap 'kill -KILL $(jobs -p) 2>/dev/null || true; rm -rf "$folder"' EXIT

# Its data and its documents, wherever this user keeps his own. It talks neither to his desktop nor to a server.
export XDG_CONFIG_HOME=$folder/config XDG_DATA_HOME=$folder/data XDG_RUNTIME_DIR=$folder/run
export QT_QPA_PLATFORM=offscreen DBUS_SESSION_BUS_ADDRESS=disabled: ZEQ_ADDRESSES=$folder/addresses.json
mkdir -m 700 "$XDG_CONFIG_HOME" "$XDG_RUNTIME_DIR"
echo "XDG_DOCUMENTS_DIR=\"$folder/documents\"" >"$XDG_CONFIG_HOME/user-dirs.dirs"
echo '{"mapTiles": ""}' >"$ZEQ_ADDRESSES"
log=$XDG_DATA_HOME/ZEQ4/zeq4.log
lock=$XDG_DATA_HOME/ZEQ4/zeq4.lock

fail() {
    echo "$1"
    cat "$folder/output" "$log" 2>/dev/null || true
    exit 1
}
isRunning() {
    kill -0 "$1" 2>/dev/null
}
newLibrary() {
    rm -rf "$XDG_DATA_HOME" "$folder/documents"
    "$makeLibrary" || fail "There is no library:"
}
start() {
    : >"$log"
    "${command[@]}" "$@" >"$folder/output" 2>&1 9>&- &
    program=$!
}
await() { # COUNT PATTERN: until so many lines of the log match
    for ((tries = 0; $(grep -acE "$2" "$log") < $1; ++tries)); do
        isRunning $program || fail "It ended before $1 times \"$2\":"
        ((tries < 12000)) || fail "Not $1 times \"$2\":" # the command may have to build it first
        sleep 0.02
    done
}
# Any thread may get the signal, and the thread sanitizer holds it back in one that sleeps: so it is repeated.
end() {
    kill -TERM $program
    for ((tries = 1; tries <= 250; ++tries)); do
        isRunning $program || break
        ((tries % 50)) || kill -TERM $program 2>/dev/null || true
        sleep 0.02
    done
    ! isRunning $program || fail "It does not end:"
    wait $program || fail "It ended with $?:"
    grep -aq "Crash detect is 0 at exit" "$log" || fail "Its exit was not clean:"
}
expectWorkouts() {
    local count
    count=$(find "$folder/documents" -path '*/20*/*.zeq4' | wc -l)
    [ "$count" = "$1" ] || fail "$2 there are $count workouts:"
}

rides=()
for day in {10..19}; do
    rides+=("$folder/ride $day.tcx")
    awk -v day=$day -f "$(dirname "$0")/ride.awk" >"${rides[-1]}"
done
three=("${rides[@]:0:3}")

newLibrary
start "${three[@]}"
await 3 "imported as"
end
start "${three[@]}"
await 3 "already in the library"
expectWorkouts 3 "After the same rides twice"

# A second start hands its ride to the first, whatever bytes the name is made of.
cp "${rides[3]}" "$folder/"$'M\xfcller.tcx'
"${command[@]}" "$folder/"$'M\xfcller.tcx' || fail "The second start failed:"
await 1 "imported as"
expectWorkouts 4 "After a second start"

kill -STOP $program
"${command[@]}" 2>"$folder/output" && fail "Two of them ran at once:"
grep -q "^ZEQ4 is already running, but does not answer. If it is open in another session of your account, such as a \
remote desktop, quit it there. If not, try again in a minute.$" "$folder/output" || fail "It does not say why:"
kill -CONT $program
"${command[@]}" || fail "It does not answer again:"
end

for pause in 0 0.02 0.05 0.1 0.2; do
    newLibrary
    start "${three[@]}"
    await 1 "Starting up"
    sleep $pause
    kill -KILL $program
    wait $program 2>/dev/null || true
    start "${three[@]}"
    await 3 "/ride 1..tcx: (imported as|already in the library)"
    end
    expectWorkouts 3 "After a crash"
done

# The limit is for the program, not for what builds it: that waits for the lock until it has its limit.
newLibrary
exec 9>"$lock"
flock 9
start "${three[@]}"
until [[ $(readlink /proc/$program/exe) = */zeq4 ]] || ! isRunning $program; do sleep 0.02; done
prlimit --pid $program --fsize=$((100 * 1024))
exec 9>&-
await 3 "not imported"
end
start "${three[@]}"
await 3 "imported as"
end
expectWorkouts 3 "After a full disk"

# Ten at once are one program. What the command builds, it has built by now. Some desktops start it in the folder of the
# recording, and a stick in which a program runs cannot be ejected.
newLibrary
start
await 1 "on program ready"
executable=$(readlink /proc/$program/exe)
end
: >"$log"
cd "$folder"
for ride in "${rides[@]##*/}"; do
    "$executable" "$ride" >>"$folder/output" 2>&1 &
done
starts=$(jobs -p)
until [ "$(jobs -rp | wc -l)" -le 1 ]; do sleep 0.02; done
program=$(jobs -rp)
for other in $starts; do
    [ "$other" = "$program" ] || wait "$other" || fail "One of ten starts ended with $?:"
done
await 10 "imported as"
[ /proc/$program/cwd -ef ~ ] || fail "It has stayed in the folder of the recordings:"
end
expectWorkouts 10 "After ten starts at once"
