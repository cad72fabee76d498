import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { onTestFinished, vi } from 'vitest'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const KEYCHAIN_NEEDS = ['dbus-daemon', 'dbus-send', 'gnome-keyring-daemon']

/** A bus that starts no service by itself. */
const busConfig = (folder: string) => `<busconfig>
  <type>session</type>
  <listen>unix:dir=${folder}</listen>
  <policy context="default"><allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy>
</busconfig>`

const stop = async (program: ChildProcess) => {
  if (program.kill()) await once(program, 'exit')
}

/** Starts a session bus of the test's own, and the real Linux secret service for it. Both end with the test. */
export const sessionBus = async () => {
  const folder = tempFolder()
  const config = path.join(folder, 'bus.conf')
  writeFileSync(config, busConfig(folder))
  const bus = spawn('dbus-daemon', ['--config-file', config, '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  onTestFinished(() => stop(bus))
  const [address] = await once(bus.stdout, 'data')
  const env = { DBUS_SESSION_BUS_ADDRESS: String(address).trim() }
  const own = { ...env, PATH: process.env.PATH, HOME: folder, XDG_RUNTIME_DIR: folder }

  const ask = (...message: string[]) => {
    const args = ['--print-reply', '--dest=org.freedesktop.secrets', '/org/freedesktop/secrets', ...message]
    return String(spawnSync('dbus-send', args, { env: own }).stdout)
  }
  const service = 'org.freedesktop.Secret.Service'
  const login = '/org/freedesktop/secrets/collection/login'

  /** Starts the service and unlocks its keychain. Entries stored before a restart are still there. */
  const startKeychain = async () => {
    const daemon = spawn('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets'], {
      env: own,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    onTestFinished(() => stop(daemon))
    daemon.stdin.end('the password of the login keychain')
    await vi.waitUntil(() => ask(`${service}.ReadAlias`, 'string:default').includes(login), {
      timeout: 20_000,
    })
    return {
      /** Locks the keychain. It stays locked, since nobody can enter the password. */
      lock: () => void ask(`${service}.Lock`, `array:objpath:${login}`),
      stop: () => stop(daemon),
    }
  }
  return { env, startKeychain }
}
