# Sourced by the scripts in the root: installs the Debian packages that are missing.

packages=(ca-certificates ccache clang cmake fonts-dejavu-core fonts-khmeros fonts-tlwg-loma-ttf fonts-wqy-microhei g++
          git libbenchmark-dev libcairo2-dev libclang-rt-14-dev libcurl4-openssl-dev libegl-dev libegl-mesa0
          libespeak-ng-dev libfreetype-dev libgl1-mesa-dri libgles-dev libgmock-dev libgtest-dev libharfbuzz-dev
          libjpeg-dev libminizip-dev libpcre3-dev libpng-dev libsqlite3-dev libssl-dev libvorbis-dev libvorbisidec-dev
          libxml2-utils locales mold ninja-build openjdk-17-jdk-headless pkg-config zlib1g-dev)

install_packages() {
    local missing
    mapfile -t missing < <(comm -23 <(printf '%s\n' "${packages[@]}" | sort) \
        <(dpkg-query -W -f='${Package} ${Status}\n' "${packages[@]}" 2>/dev/null | sed -n 's/ .* ok installed$//p' | sort))
    [ ${#missing[@]} -eq 0 ] && return
    local root=()
    [ "$(id -u)" -eq 0 ] || root=(sudo)
    echo "Installing: ${missing[*]}"
    "${root[@]}" apt-get update -qq
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" \
        >/dev/null
}
