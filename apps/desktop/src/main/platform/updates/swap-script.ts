/** Replaces a macOS bundle once its application has ended. */
export const SWAP_SCRIPT = `#!/bin/sh
# swap.sh PROCESS_ID CURRENT_BUNDLE NEW_BUNDLE RELAUNCH
pid=$1 current=$2 new=$3 relaunch=$4
previous="$(dirname "$new")/previous.app"

# Starts the executable itself, so that it keeps the environment that the application had.
finish() {
  if [ "$relaunch" = 1 ]; then
    name=$(/usr/libexec/PlistBuddy -c 'Print :CFBundleExecutable' "$current/Contents/Info.plist" 2>/dev/null) ||
      name=pelmoria
    nohup "$current/Contents/MacOS/$name" >/dev/null 2>&1 &
  fi
  exit "$1"
}

looks=0
while kill -0 "$pid" 2>/dev/null; do
  looks=$((looks + 1))
  [ "$looks" -ge 600 ] && exit 1
  sleep 0.2
done

rm -rf "$previous"
mv "$current" "$previous" || finish 1
if mv "$new" "$current" || ditto "$new" "$current"; then
  xattr -dr com.apple.quarantine "$current" 2>/dev/null
  rm -rf "$previous"
else
  rm -rf "$current"
  mv "$previous" "$current"
fi
finish 0
`
