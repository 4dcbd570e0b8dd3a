# Shared by ./start and ./check: makes sure that Node.js, the packages and a browser are there, then builds what changed.
# A browser is looked for by the program itself; here only Debian and Ubuntu get one installed.

fail() { printf '%s\n' "$1" >&2; exit "${2:-1}"; }

command -v node >/dev/null 2>&1 || fail 'Varnel Tarvix needs Node.js 20 or later: https://nodejs.org'
[ "$(node -p 'process.versions.node.split(".")[0]')" -ge 20 ] || fail "Varnel Tarvix needs Node.js 20 or later; this is $(node --version)."

install_packages() {
  stamp=node_modules/.installed-from
  if ! cmp -s package-lock.json "$stamp" 2>/dev/null; then
    echo 'Installing packages …' >&2
    npm ci --no-progress --loglevel=error >&2 || fail 'The packages could not be installed (see above).'
    node -e 'new (require("better-sqlite3"))(":memory:").close()' 2>/dev/null ||
      npm rebuild better-sqlite3 >&2 || fail 'The package better-sqlite3 could not be built: it needs python3, make and a C++ compiler.'
    cp package-lock.json "$stamp"
  fi
}

find_browser() {
  [ -n "${VARNEL_BROWSER:-}" ] && return 0
  for name in chromium chromium-browser google-chrome google-chrome-stable microsoft-edge microsoft-edge-stable; do
    command -v "$name" >/dev/null 2>&1 && return 0
  done
  case "$(uname -s)" in Linux) return 1 ;; *) return 0 ;; esac
}

install_browser() {
  find_browser && return 0
  sudo=
  if [ "$(id -u)" != 0 ]; then
    # Only who can install packages without being asked for a password is spared the question.
    sudo='sudo -n'
    command -v sudo >/dev/null 2>&1 && sudo -n true 2>/dev/null || sudo=none
  fi
  if command -v apt-get >/dev/null 2>&1 && [ "$sudo" != none ]; then
    echo 'No Chromium, Chrome or Edge was found. Installing the package "chromium" …' >&2
    { $sudo apt-get update -qq && DEBIAN_FRONTEND=noninteractive $sudo apt-get install -y -qq chromium; } >/dev/null ||
      fail 'The package "chromium" could not be installed. Please install Chromium, Chrome or Edge yourself.' 3
  else
    fail 'No Chromium, Chrome or Edge was found. Install one of them, for example with: sudo apt install chromium' 3
  fi
}
