// Programs that the tests run. A test declares the ones it needs with `testWith`.
import { existsSync } from 'node:fs'
import path from 'node:path'
import { installDebianPackages, isDebianRoot } from './debian.mjs'
import { say } from './run.mjs'

/**
 * Each command, or file by its full path, with its Debian package.
 * @type {Record<string, string>}
 */
export const TEST_PROGRAMS = {
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xdotool: 'xdotool',
  wmctrl: 'wmctrl',
  xev: 'x11-utils',
  xprop: 'x11-utils',
  xwininfo: 'x11-utils',
  openssl: 'openssl',
  'dbus-daemon': 'dbus-x11',
  'dbus-send': 'dbus-bin',
  'gnome-keyring-daemon': 'gnome-keyring',
  xclip: 'xclip',
  'ibus-daemon': 'ibus',
  '/usr/share/ibus/component/hangul.xml': 'ibus-hangul',
  // Checked by its documentation folder: the path of the package's only other file depends on the processor.
  '/usr/share/doc/ibus-gtk3': 'ibus-gtk3',
  vim: 'vim',
  top: 'procps',
  lsof: 'lsof',
  'git-lfs': 'git-lfs',
  python3: 'python3',
  // Not another installation of Python, which would lack Debian's packages for it.
  '/usr/bin/python3': 'python3',
  '/usr/lib/python3/dist-packages/gi/__init__.py': 'python3-gi',
  '/usr/libexec/at-spi-bus-launcher': 'at-spi2-core',
  '/usr/share/doc/gir1.2-atspi-2.0': 'gir1.2-atspi-2.0',
  ffmpeg: 'ffmpeg',
  // Not "convert": other packages have a program with that name.
  identify: 'imagemagick',
  blender: 'blender',
  // Blender's glTF importer needs NumPy, but Debian 12's package does not depend on it.
  '/usr/lib/python3/dist-packages/numpy/__init__.py': 'python3-numpy',
  pdftoppm: 'poppler-utils',
  pdftotext: 'poppler-utils',
  loimpress: 'libreoffice-impress',
  localc: 'libreoffice-calc',
  '/usr/share/fonts/truetype/nanum/NanumGothic.ttf': 'fonts-nanum',
  '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc': 'fonts-noto-cjk',
}

/** @param {string} command */
export function isInstalled(command) {
  if (path.isAbsolute(command)) return existsSync(command)
  const file = process.platform === 'win32' ? `${command}.exe` : command
  return (process.env.PATH ?? '').split(path.delimiter).some((folder) => existsSync(path.join(folder, file)))
}

function missingPackages() {
  if (process.platform !== 'linux') return []
  const missing = Object.entries(TEST_PROGRAMS).filter(([command]) => !isInstalled(command))
  return [...new Set(missing.map(([, name]) => name))]
}

export const testPrograms = {
  isReady: () => missingPackages().length === 0,

  async prepare() {
    if (isDebianRoot()) await installDebianPackages(missingPackages())
    const missing = missingPackages()
    if (missing.length > 0) say(`Some tests need these packages: ${missing.join(', ')}`)
  },
}
