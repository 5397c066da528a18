# Shared by the run-* commands, which source it. What it prints goes to standard error, out of the way of their results.
set -euo pipefail
root=$(readlink -f "$(dirname "${BASH_SOURCE[0]}")/..")

fail() {
    printf '%s: %s\n' "${0##*/}" "$1" >&2
    exit 1
}

# Installs the compiler, the build tools, BLAS and the given Debian packages, as far as they are missing.
install_packages() {
    local package installed missing=()
    set -- g++ cmake ninja-build libblas-dev python3 zlib1g-dev "$@"
    installed=$(dpkg-query -W -f '<${Package} ${db:Status-Status}>' "$@" 2>/dev/null) || true
    for package; do
        [[ $installed == *"<$package installed>"* ]] || missing+=("$package")
    done
    ((${#missing[@]} > 0)) || return 0

    local apt=(env DEBIAN_FRONTEND=noninteractive apt-get -qq -o DPkg::Lock::Timeout=300)
    if ((EUID != 0)); then
        command -v sudo >/dev/null || fail "there is no sudo, so root has to run:
    apt-get update && apt-get install ${missing[*]}"
        apt=(sudo "${apt[@]}")
    fi
    echo "Installing ${missing[*]}" >&2
    "${apt[@]}" update >&2
    "${apt[@]}" install --no-install-recommends "${missing[@]}" >&2
}

# Whoever builds has the build folder alone. Whoever runs what is there shares it, until the command ends.
lock_build_folder() {
    local how=$1
    { mkdir -p "$root/build" && exec 9>>"$root/build/lock"; } 2>/dev/null || fail_for_rights
    flock --nonblock "$how" 9 && return
    echo "Waiting for another command that builds or runs in $root" >&2
    flock "$how" 9
}

fail_for_rights() {
    fail "can't write to all of $root/build. If a command was run with sudo before, this helps:
    sudo chown -R $(id -un) '$root/build'"
}

# follow TITLE: turns the lines of a tool that count, such as "[12/345]" or "12/345 Test", into one that tells how far
# it is: always on a terminal, else twice a minute. Passes on all others, but for those of starting tests.
follow() {
    local title=$1 line last=$SECONDS wipe=
    while IFS= read -r line; do
        if [[ $line =~ ^\ *\[?([0-9]+)/([0-9]+)[]\ ] && $line != *\*\*\** ]]; then
            if [[ -t 2 ]]; then
                printf '\r%s: %d of %d\e[K' "$title" "${BASH_REMATCH[@]:1}" >&2
                wipe=$'\r\e[K'
            elif ((SECONDS >= last + 30)); then
                printf '%s: %d of %d\n' "$title" "${BASH_REMATCH[@]:1}" >&2
                last=$SECONDS
            fi
        elif [[ ! $line =~ ^\ *Start\ +[0-9]+: ]]; then
            printf %s "$wipe" >&2
            wipe=
            printf '%s\n' "$line" || return
        fi
    done
    printf %s "$wipe" >&2
}

# A build folder names the sources by their full paths: in a copied or moved one it would build those of the first.
is_configured_here() {
    local cache=$root/build/$1/CMakeCache.txt
    [[ -f $root/build/$1/build.ninja && $(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache") -ef $root ]]
}

# build PRESET [TARGET...]: into build/PRESET. Shows the tools' output only when they fail.
build() {
    local preset=$1 log=$root/build/$1.log
    shift
    lock_build_folder --exclusive
    { : >"$log"; } 2>/dev/null || fail_for_rights
    local configure=(true)
    if ! is_configured_here "$preset"; then
        echo "Building $preset; the first time takes a few minutes" >&2
        configure=(cmake --fresh --preset "$preset")
    fi
    if ! (cd "$root" && "${configure[@]}" && cmake --build "build/$preset" ${1:+--target "$@"}) 2>&1 |
        tee "$log" | follow "Building $preset" >/dev/null; then
        grep -v '^\[[0-9]*/[0-9]*\]' "$log" >&2 || true
        [[ -z $(find "$root/build/$preset" ! -writable -print -quit) ]] || fail_for_rights
        fail "the build of $preset failed; all that the tools said is in $log"
    fi
    lock_build_folder --shared
}
