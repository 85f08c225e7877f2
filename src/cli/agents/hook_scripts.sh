# What orvane's hook scripts share. They report an agent's events where the program itself is not installed: the
# server runs in a container, or on another machine.
#
#   ORVANE_HOOK_URL     the server
#   ORVANE_AUTH_TOKEN   its token; without one a file beside this one may have it: auth-header.http___127.0.0.1_49374
#
# `orvane hook` can do more. It keeps events while the server is down, tells the agent what others have left for it,
# and knows what a checkout wants captured, and where. Checkouts that have rules for that are left alone here.

# All .orvane.toml files that speak for a directory, the nearest first.
markers() {
  folder=$1
  while [ -n "$folder" ]; do
    if [ -e "$folder/.orvane.toml" ] || [ -L "$folder/.orvane.toml" ]; then
      # Nobody may take rules that can't be read for none. Whoever made the folder may have linked them to a device
      # that never ends.
      if [ -f "$folder/.orvane.toml" ] && [ -r "$folder/.orvane.toml" ]; then
        head -c 65536 "$folder/.orvane.toml" 2>/dev/null
      else
        echo '[capture]'
      fi
      echo
    fi
    case $folder in */*) folder=${folder%/*} ;; *) folder= ;; esac
  done
}

# The first value of that name in the markers, as a part of a query.
named() {
  value=$(printf '%s\n' "$2" | sed -n "s/^[[:space:]]*$1[[:space:]]*=[[:space:]]*[\"']\([^\"']*\)[\"'].*/\1/p" | head -n 1)
  if [ -n "$value" ]; then printf "&$1="; printf '%%%s' $(printf '%s' "$value" | od -An -v -tx1); fi
}

# The address of the repository, by which its project is known on every machine. Without the password that may stand in it.
remote() {
  for name in upstream origin; do
    address=$(git -C "$1" remote get-url "$name" 2>/dev/null | head -c 512 | sed 's|://[^/]*@|://|')
    if [ -n "$address" ]; then printf '&remote='; printf '%%%s' $(printf '%s' "$address" | od -An -v -tx1); return; fi
  done
}

# Whether another account's program would get what is sent there. A port of this machine belongs to whoever takes it first,
# and may do so when the server has stopped. Linux alone tells.
is_strangers() {
  host=${1#*://}
  host=${host%%/*}
  host=${host##*@}
  port=${host##*:}
  case $port in '' | *[!0-9]*) case $1 in https:*) port=443 ;; *) port=80 ;; esac ;; esac
  case $host in
    127.*) address=$(IFS=.:; set -- $host; printf '%02X%02X%02X%02X' "$4" "$3" "$2" "$1") ;;
    localhost | localhost:* | *.localhost | *.localhost:* | 0.0.0.0* | '[::'*) address=0100007F ;;
    *) return 1 ;;
  esac
  # Only what listens, at this address or at all of them, has state 0A and such a beginning.
  sed -nE "s/^ *[0-9]+: 0*($address|FFFF0000$address|01000000)?:$(printf %04X "$port") [0-9A-F]+:0000 0A( +[^ ]+){3} +([0-9]+) .*/\\3/p" \
    /proc/net/tcp /proc/net/tcp6 2>/dev/null |
    grep -qvxE "0|$(id -u)|$(id -u "${ORVANE_SERVER_ACCOUNT:-root}" 2>/dev/null)|$(
      # Stands for all accounts that a container doesn't know.
      grep -q 4294967295 /proc/self/uid_map || echo 65534)"
}

send() {
  directory=$(printf '%s' "$3" | grep -oE '"(cwd|workspace_roots)" *: *\[? *"[^"]*"' | head -n 1 | sed 's/"$//; s/.*"//')
  rules=$(markers "${directory:-$PWD}")
  # Also where a line has been misspelt, as [Capture].
  if printf '%s\n' "$rules" |
    LC_ALL=C grep -qiE '^([^#]*[^_[:alnum:]#])?(capture|ignore_paths|server["[:space:]]*=)'; then return; fi
  query="event=$2&agent=$1$(named workspace "$rules")$(named project "$rules")"
  case $query in *'&project='*) query="$query&project_src=marker" ;; *) query="$query$(remote "${directory:-$PWD}")" ;; esac
  server=${ORVANE_HOOK_URL:-http://127.0.0.1:49374}
  if is_strangers "$server"; then return; fi
  if [ -n "${ORVANE_AUTH_TOKEN:-}" ]; then
    header="Authorization: Bearer $ORVANE_AUTH_TOKEN"
  else
    header=$(cat "${0%/*}/../auth-header.$(printf %s "$server" | LC_ALL=C tr -c 'A-Za-z0-9.-' _)" 2>/dev/null)
  fi
  # The token shows in no list of processes.
  printf '%s' "$3" | curl -s -o /dev/null --connect-timeout 1 --max-time 5 -H 'Content-Type: application/json' \
    -H @/dev/fd/3 --data-binary @- "$server/hook?$query" 3<<END
$header
END
}

# Takes the agent, the event, and what the agent expects to hear. Many agents take a failing hook for a veto.
report() {
  send "$1" "$2" "$(cat)" >/dev/null 2>&1
  if [ -n "$3" ]; then printf '%s\n' "$3"; fi
  exit 0
}
