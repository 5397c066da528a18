# Shared by the run-* commands, which source it. What it prints goes to standard error, out of the way of their results.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# Installs the compiler, the build tools, BLAS and the given Debian packages, as far as they are missing.
install_packages() {
    local package missing=()
    for package in g++ cmake ninja-build libblas-dev python3 zlib1g-dev "$@"; do
        [[ $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) == installed ]] || missing+=("$package")
    done
    ((${#missing[@]} > 0)) || return 0

    echo "Installing ${missing[*]}" >&2
    local apt=(env DEBIAN_FRONTEND=noninteractive apt-get -qq -o DPkg::Lock::Timeout=300)
    ((EUID == 0)) || apt=(sudo "${apt[@]}")
    "${apt[@]}" update >&2
    "${apt[@]}" install --no-install-recommends "${missing[@]}" >&2
}

# build PRESET [TARGET...]: into build/PRESET. Shows the tools' output only when they fail.
build() {
    local preset=$1 log=$root/build/$1.log
    shift
    mkdir -p "$root/build"
    [[ -f $root/build/$preset/build.ninja ]] || echo "Building $preset; the first time takes a few minutes" >&2
    if ! (
        cd "$root" &&
            { [[ -f build/$preset/build.ninja ]] || cmake --preset "$preset"; } &&
            cmake --build "build/$preset" ${1:+--target "$@"}
    ) >"$log" 2>&1; then
        grep -v '^\[[0-9]*/[0-9]*\]' "$log" >&2
        return 1
    fi
}
