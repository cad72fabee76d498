import path from 'node:path'

/** The environment variables that windows and programs need. Keys, tokens and settings folders are left out. */
const KEPT = [
  /^(PATH|SHELL|TERM|USER|LOGNAME|LANG|LANGUAGE|LC_\w+|TZ|TMPDIR|PELMORIA_BROWSER|PELMORIA_TEST_\w+)$/i,
  /^(DISPLAY|WAYLAND_DISPLAY|DBUS_SESSION_BUS_ADDRESS|XMODIFIERS|\w+_IM_MODULE)$/,
  /^XDG_(RUNTIME_DIR|SESSION_TYPE|CURRENT_DESKTOP|DATA_DIRS)$/,
  /^(SystemRoot|SystemDrive|windir|ComSpec|PATHEXT|USERNAME|Program(Files|W6432|Data).*)$/i,
]

/**
 * Gives this process, and everything that it starts, the demo's home folder. Removes all environment variables except
 * those in `KEPT`.
 */
export const changeHomeFolder = (home: string): void => {
  const { env } = process
  // Without this variable, X11 looks for its access key in the home folder.
  const XAUTHORITY = env.XAUTHORITY ?? path.join(env.HOME ?? home, '.Xauthority')
  for (const name of Object.keys(env)) {
    if (!KEPT.some((kept) => kept.test(name))) delete env[name]
  }
  Object.assign(env, {
    HOME: home,
    XAUTHORITY,
    ...(process.platform === 'win32' && {
      USERPROFILE: home,
      APPDATA: path.join(home, 'AppData', 'Roaming'),
      LOCALAPPDATA: path.join(home, 'AppData', 'Local'),
      TEMP: home,
      TMP: home,
    }),
  })
}
