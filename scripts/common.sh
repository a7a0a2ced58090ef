# shellcheck shell=bash disable=SC2034
# Shared by the scripts beside it. Messages go to the error output: the standard output is the program's.

# Debian's packages: what the program is built with, and what only the tests call.
build_packages=(
    g++ cmake ninja-build pkg-config libgtest-dev
    libjpeg-dev libpng-dev zlib1g-dev libdeflate-dev liblcms2-dev libexempi-dev
    qtbase5-dev libqt5svg5-dev
)
test_packages=(libimage-exiftool-perl libjpeg-turbo-progs libpng-tools)
oldest_compiler=11

root=$(realpath "$(dirname "${BASH_SOURCE[0]}")/..")

say() { printf '%s\n' "$*" >&2; }

fail() {
    say "$*"
    exit 1
}

install_missing() { # PACKAGE...
    if ! command -v apt-get >/dev/null; then
        compgen -G "$root/build/*/build.ninja" >/dev/null ||
            say "There is no apt-get here. Please install what Debian calls: $*"
        return
    fi

    local missing as_root=()
    mapfile -t missing < <(printf '%s\n' "$@" | grep -vxFf <(
        dpkg-query -W -f '${db:Status-Status} ${Package}\n' "$@" 2>/dev/null | sed -n 's/^installed //p'))
    ((${#missing[@]})) || return 0

    local by_hand="apt-get install ${missing[*]}"
    if ((EUID)); then
        command -v sudo >/dev/null || fail "Packages are missing, and there is no sudo here. Run this as root: $by_hand"
        as_root=(sudo)
    fi
    say "Installing ${missing[*]}"
    # shellcheck disable=SC2016
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive sh -c '
        apt-get -q update
        apt-get -q -y --no-install-recommends -o DPkg::Lock::Timeout=600 install "$@"' sh "${missing[@]}" >&2 ||
        fail "The packages could not be installed; the lines above say why. It takes a network and the right to use" \
            "sudo. By hand, as root: $by_hand"
}

# Ninja's steps on one line of the terminal; nothing when there is nothing to do.
show_steps() {
    local line start='' end=$'\n'
    [[ -t 2 ]] && start=$'\r\e[K' end=''
    while IFS= read -r line; do
        case $line in
            *'Re-checking globbed directories'* | 'ninja: no work to do.') ;;
            '['*) printf '%s%.*s%s' "$start" "$((${COLUMNS:-80} - 1))" "$line" "$end" ;;
            *) printf '%s%s\n' "$start" "$line" ;;
        esac
    done >&2
    printf '%s' "$start" >&2
}

configure() { # PRESET [CMAKE OPTION...]
    local version
    version=$("${CXX:-c++}" -dumpversion) || fail "There is no C++ compiler."
    ((${version%%.*} >= oldest_compiler)) ||
        fail "The C++ compiler is too old: ${CXX:-c++} $version. Version $oldest_compiler or newer is needed."
    command -v ccache >/dev/null && export CMAKE_CXX_COMPILER_LAUNCHER=ccache
    rm -f "$root/build/$1/CMakeCache.txt"
    (cd "$root" && cmake --preset "$@" >/dev/null)
}

build() { # PRESET [CMAKE OPTION...]
    local folder=$root/build/$1
    # A copied or moved folder still holds the settings of the old place.
    if (($# > 1)) || [[ ! $folder/build.ninja -nt $root/CMakePresets.json ]] ||
        ! grep -qxF "CMAKE_HOME_DIRECTORY:INTERNAL=$root" "$folder/CMakeCache.txt"; then
        say "Building in $folder. The first time takes some minutes."
        configure "$@"
    fi
    cmake --build "$folder" | show_steps
}
