# shellcheck shell=bash disable=SC2034
# Shared by the scripts beside it. Messages go to the error output: the standard output is the program's.

# Debian's packages: what the program is built with, the programs that it runs for some formats, and what only
# the tests call.
build_packages=(
    g++ cmake ninja-build mold pkg-config libgtest-dev
    libjpeg-dev libpng-dev zlib1g-dev libdeflate-dev liblcms2-dev libsquish-dev libexempi-dev libraw-dev
    libwebp-dev libopenjp2-7-dev libcharls-dev libopenexr-dev libheif-dev libavif-dev libjxr-dev
    qtbase5-dev libqt5svg5-dev libqrcodegencpp-dev fonts-dejavu-core xdg-utils
    libminizip-dev libcurl4-openssl-dev ca-certificates desktop-file-utils
    ghostscript librsvg2-bin libwmf-bin guetzli emf2svg jbig2dec hp2xx
    libjxl-dev libsqlite3-dev
)
# Installed with others where it exists: the encoder for HEIF, which older releases have in libheif itself. To apt a
# pattern may match nothing.
optional_packages='?exact-name(libheif-plugin-x265)'
test_packages=(imagemagick libimage-exiftool-perl libjpeg-turbo-progs libpng-tools netpbm poppler-utils qpdf)
test_packages+=(libjxl-tools locales python3 dosfstools fusefat fuse3 bindfs mergerfs)
test_packages+=(python3-pyftpdlib python3-aiosmtpd microsocks tinyproxy-bin openssl zip unzip zbar-tools)
fuzz_packages=(clang libclang-rt-dev llvm)
oldest_compiler=11

root=$(realpath "$(dirname "${BASH_SOURCE[0]}")/..")

say() { printf '%s\n' "$*" >&2; }

fail() {
    say "$*"
    exit 1
}

[[ $root != *[][#\;\&\'\"\`^*?\<\>\|\\]* ]] ||
    fail "CMake or Ninja can't work in $root:" \
        "please rename what has one of the signs [ ] # ; & ' \" \` ^ * ? < > | \\ there."

# Shows the input's lines that match in one place of the terminal, and the others as they are.
show_steps() { # REGULAR-EXPRESSION
    local line clear=''
    [[ -t 2 ]] && clear=$'\r\e[K'
    while IFS= read -r line; do
        if [[ ! $line =~ $1 ]]; then
            printf '%s%s\n' "$clear" "$line"
        elif [[ $clear ]]; then
            printf '%s%.79s' "$clear" "$line"
        fi
    done >&2
    printf '%s' "$clear" >&2
}

install_missing() { # PACKAGE...
    if ! command -v apt-get >/dev/null; then
        compgen -G "$root/build/*/build.ninja" >/dev/null ||
            say "There is no apt-get here. Please install what Debian calls: $*"
        return
    fi

    local missing as_root=() status=0
    mapfile -t missing < <(printf '%s\n' "$@" | grep -vxFf <(
        dpkg-query -W -f '${db:Status-Status} ${Package}\n' "$@" 2>/dev/null | sed -n 's/^installed //p'))
    ((${#missing[@]})) || return 0

    if ((EUID)); then
        command -v sudo >/dev/null ||
            fail "Packages are missing, and there is no sudo here. Run this as root: apt-get install ${missing[*]}"
        as_root=(sudo)
    fi
    say "Installing ${missing[*]}"
    # Another program may be refreshing the lists, for which apt doesn't wait. A status of its own tells a failure of
    # apt from sudo's refusal.
    # shellcheck disable=SC2016
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive sh -c '
        lists=$(stat -c :%i /var/lib/apt/lists/lock 2>/dev/null || echo none)
        for second in $(seq 600); do
            grep -q "$lists " /proc/locks || break
            sleep 1
        done
        apt-get -q update
        apt-get -q -y --no-install-recommends -o DPkg::Lock::Timeout=600 -o Dpkg::Use-Pty=0 install "$@" || exit 3
        ' sh "${missing[@]}" "$optional_packages" | show_steps '' || status=$?
    ((status != 3)) || fail "The packages could not be installed: the lines above say why. Is there a network?"
    ((!status)) ||
        fail "Packages are missing, and you may not use sudo here. Run this as root: apt-get install ${missing[*]}"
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

build() { # TARGET PRESET [CMAKE OPTION...]
    local target=$1 folder=$root/build/$2
    shift
    mkdir -p "$folder" || true
    [[ -w $folder ]] || fail "No right to write to $folder. If another user has built there, delete it as that user."
    # A copied or moved folder still holds the settings of the old place.
    if (($# > 1)) || [[ ! $folder/build.ninja -nt $root/CMakePresets.json ]] ||
        ! grep -qxF "CMAKE_HOME_DIRECTORY:INTERNAL=$root" "$folder/CMakeCache.txt"; then
        say "Building in $folder. The first time takes some minutes."
        configure "$@"
    fi
    cmake --build "$folder" --target "$target" | show_steps '^\[|^-- |^ninja: no work'
}
