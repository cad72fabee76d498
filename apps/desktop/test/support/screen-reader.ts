import { spawn, spawnSync } from 'node:child_process'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { onTestFinished } from 'vitest'
import { DESKTOP_NEEDS, startLinuxDesktop } from './linux-desktop'

const BUS = '/usr/libexec/at-spi-bus-launcher'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const SCREEN_READER_NEEDS = [
  ...DESKTOP_NEEDS,
  BUS,
  '/usr/bin/python3',
  '/usr/lib/python3/dist-packages/gi/__init__.py',
  '/usr/share/doc/gir1.2-atspi-2.0',
]

/** Runs the first action of the element with the given name. Fails while there is none. */
const PRESS = `
import sys
import gi
gi.require_version('Atspi', '2.0')
from gi.repository import Atspi

def find(part):
    for at in range(part.get_child_count()):
        child = part.get_child_at_index(at)
        if not child:
            continue
        is_wanted = child.get_name() == sys.argv[1] and child.get_n_actions() > 0
        found = child if is_wanted else find(child)
        if found:
            return found

control = find(Atspi.get_desktop(0))
sys.exit(0 if control and control.do_action(0) else 1)
`

/** Starts an accessibility bus, which ends with the test. The browser needs the returned environment and flag. */
export const startScreenReader = async () => {
  const desktop = await startLinuxDesktop()
  // The bus has its socket in this folder. By default another test's bus would take its place.
  const env = { ...desktop.env, PATH: process.env.PATH, XDG_RUNTIME_DIR: tempFolder() }
  const bus = spawn(BUS, ['--launch-immediately'], { env, stdio: 'ignore' })
  onTestFinished(() => {
    bus.kill()
    return desktop.close()
  })
  return {
    env: { ...desktop.env, ACCESSIBILITY_ENABLED: '1' },
    browserFlags: '--force-renderer-accessibility',
    /** Presses a control as screen readers do. Returns false while there is none with this name. */
    press: (name: string) => spawnSync('/usr/bin/python3', ['-c', PRESS, name], { env }).status === 0,
  }
}
