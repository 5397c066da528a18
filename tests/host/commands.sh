#!/usr/bin/env bash
# Checks what the run-* commands share, on a project of one file. Usage: commands.sh PROJECT-ROOT
set -u
scratch=$(mktemp -d)
trap 'rm -r "$scratch"' EXIT
first="$scratch/first" failures=0

expect() {
    local what=$1 wanted=$2 output status
    shift 2
    output=$("$@" 2>"$scratch/errors") && status=0 || status=$?
    [[ "$status $output" == $wanted ]] && return
    echo "$what: wanted $wanted, got $status $output"
    cat "$scratch/errors"
    failures=$((failures + 1))
}

# Here nothing gets installed.
mkdir "$first" "$scratch/bin"
cat >"$scratch/bin/dpkg-query" <<'END'
#!/bin/sh
shift 3
printf '<%s installed>' "$@"
END
chmod +x "$scratch/bin/dpkg-query"
PATH=$scratch/bin:$PATH
cp -r "$1"/run-task "$1"/run-tests "$1"/run-benchmarks "$1"/scripts "$1"/host "$1"/benchmarks "$first"
cat >"$first/CMakePresets.json" <<'END'
{"version": 3, "configurePresets": [{"name": "release", "generator": "Ninja", "binaryDir": "${sourceDir}/build/release"}]}
END
cat >"$first/CMakeLists.txt" <<'END'
cmake_minimum_required(VERSION 3.25)
project(small LANGUAGES NONE)
enable_testing()
add_test(NAME Small.passes COMMAND true)
add_test(NAME Small.fails COMMAND false)
add_custom_target(run-task ALL COMMAND sh -n ${CMAKE_SOURCE_DIR}/program
    COMMAND cp ${CMAKE_SOURCE_DIR}/program ${CMAKE_BINARY_DIR}/run-task)
END
write_program() { printf '#!/bin/sh\n%s\n' "$2" >"$1/program" && chmod +x "$1/program"; }

# Help comes at once, whether something is built yet or another command builds.
mkdir "$first/build"
for command in run-task run-tests run-benchmarks; do
    expect "$command --help" "0 Usage: $command *" flock "$first/build/lock" timeout 20 "$first/$command" --help
done
expect "help for a command" "0 Usage: run-task *--rate *Exit status*" "$first/run-task" read -h

write_program "$first" "echo first"
expect "a build and a run" "0 first" "$first/run-task"
ln -s "$first/run-task" "$scratch/link"
expect "through a link" "0 first" "$scratch/link"

cp -r "$first" "$scratch/a copy"
write_program "$scratch/a copy" "echo second"
expect "a copied folder" "0 second" "$scratch/a copy/run-task"
expect "the folder that was copied" "0 first" "$first/run-task"

# A user without packages and without sudo.
mkdir "$scratch/few"
for tool in bash dirname readlink; do ln -s "$(command -v "$tool")" "$scratch/few"; done
printf '#!/bin/sh\n' >"$scratch/few/dpkg-query" && chmod +x "$scratch/few/dpkg-query"
chmod -R a+rX "$scratch"
user=(env PATH="$scratch/few")
((EUID != 0)) || user=(setpriv --reuid=65534 --regid=65534 --clear-groups "${user[@]}")
expect "packages that only root can install" "1 *root has to run:*install g++ *" \
    bash -c '"$@" 2>&1' - "${user[@]}" "$first/run-task"

write_program "$first" "if"
expect "a build that fails" "1 " "$first/run-task"
write_program "$first" "echo first"
rm "$first/build/release.log"
mkdir "$first/build/release.log"
expect "a log that can't be written" "1 " "$first/run-task"
rmdir "$first/build/release.log"

# The second command may neither build nor run until the first has ended.
write_program "$first" "echo begins >>$scratch/order; sleep 1; echo ends >>$scratch/order"
"$first/run-task" 2>/dev/null &
for _ in {1..1000}; do [[ -e $scratch/order ]] && break || sleep 0.05; done
write_program "$first" "echo second >>$scratch/order"
expect "a command beside another" "0 " "$first/run-task"
wait
expect "their order" "0 begins?ends?second" cat "$scratch/order"

expect "a test by name" "0 *100% tests passed*" "$first/run-tests" passes
expect "a test that fails" "8 *Small.fails*" "$first/run-tests" Small
expect "no such test" "8 *" "$first/run-tests" nothing
expect "an unknown option" "2 " "$first/run-tests" --all
expect "output that can't be written" "1 " bash -c "'$first/run-tests' passes >/dev/full"
exit "$((failures > 0))"
