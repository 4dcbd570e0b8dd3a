# Shared by ./start, ./check and npm run package: makes sure that Node.js, the packages and a browser are there.

say() { printf '%s\n' "$1" >&2; }
fail() { say "$1"; exit "${2:-1}"; }

command -v node >/dev/null 2>&1 || fail 'Varnel Tarvix needs Node.js 20 or later: https://nodejs.org'
node_kind=$(node -p 'const { node, modules } = process.versions; [parseInt(node), modules, process.platform, process.arch].join(" ")')
[ "${node_kind%% *}" -ge 20 ] || fail "Varnel Tarvix needs Node.js 20 or later; this is $(node --version)."

# Installs packages of Debian or Ubuntu, as long as that takes no password. Says what it is about to do.
install_from_system() {
  command -v apt-get >/dev/null 2>&1 || return 1
  as_root=
  if [ "$(id -u)" != 0 ]; then
    as_root='sudo -n'
    $as_root true 2>/dev/null || return 1
  fi
  say "Installing with apt-get: $* …"
  $as_root apt-get update -qq >/dev/null && DEBIAN_FRONTEND=noninteractive $as_root apt-get install -y -qq "$@" >/dev/null
}

# The database comes ready-made for most systems; elsewhere it is compiled.
database_works() { node -e 'new (require("better-sqlite3"))(":memory:").close()' 2>/dev/null; }

# Only what differs is changed: other programs may be running from the same folder.
npm_install() { npm install --no-save --no-progress --no-update-notifier --loglevel=error >&2; }

install_packages() {
  if ! cmp -s package-lock.json node_modules/.installed-from 2>/dev/null; then
    if [ -e node_modules/.installed-from ] && [ ! -w node_modules ]; then
      say "The list of packages has changed, but you may not write to $PWD/node_modules: those that are there are used."
    else
      get_packages
    fi
  fi
  [ "$(cat node_modules/.installed-for 2>/dev/null)" = "$node_kind" ] && return 0
  database_works || npm rebuild better-sqlite3 >&2
  database_works || fail "The package better-sqlite3 does not work with Node.js $(node --version). To fit it, python3, make and a C++ compiler are needed, and the right to write to $PWD/node_modules."
  printf '%s\n' "$node_kind" 2>/dev/null >node_modules/.installed-for || true
}

get_packages() {
  say 'Installing packages …'
  rm -f node_modules/.installed-for
  if ! npm_install; then
    command -v g++ >/dev/null 2>&1 && command -v make >/dev/null 2>&1 && command -v python3 >/dev/null 2>&1 &&
      fail 'The packages could not be installed (see above).'
    { install_from_system g++ make python3 && npm_install; } ||
      fail 'The packages could not be installed (see above). One of them may need python3, make and a C++ compiler.'
  fi
  cp package-lock.json node_modules/.installed-from
}

# The program itself looks in more places; here only Linux can be helped.
has_browser() {
  [ -n "${VARNEL_BROWSER:-}" ] && return 0
  [ "$(uname -s)" = Linux ] || return 0
  for name in chromium chromium-browser google-chrome google-chrome-stable microsoft-edge microsoft-edge-stable; do
    command -v "$name" >/dev/null 2>&1 && return 0
  done
  [ -e /snap/bin/chromium ] || ls /var/lib/flatpak/exports/bin/*[cC]hrom* >/dev/null 2>&1
}

# Whether there is one to work with is for the program to say, which also reaches those who have no terminal.
install_browser() {
  has_browser && return 0
  say 'Varnel Tarvix shows its windows with Chromium, Chrome or Edge, and none of them was found.'
  { install_from_system chromium || install_from_system chromium-browser; } && has_browser && return 0
  say 'Please install one of them, for example with: sudo apt install chromium'
}
