import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { type StandInCloud, standInBrowser, startCloud } from '../../cloud'
import type { DemoPart } from '../demo-part'

let running: StandInCloud | undefined

/** The demo's cloud, for parts that start after this one. */
export const demoCloud = (): StandInCloud => {
  if (!running) throw new Error('The cloud of the demo has not started yet.')
  return running
}

/** Writes a session to a data folder, so that its PC starts signed in. */
const signInAt = async (dataDir: string, email?: string): Promise<void> => {
  await mkdir(dataDir, { recursive: true })
  const session = JSON.stringify(demoCloud().accounts.session(email))
  await writeFile(path.join(dataDir, 'pelmoria-session.json'), session, { mode: 0o600 })
}

/** A real remote host without a window, for a further PC of the account or of a teammate. */
export const signedInHost = async (dataDir: string, pcName: string, email?: string) => {
  const { createRemoteHost } = await import('@pelmoria/desktop/remote-host')
  await signInAt(dataDir, email)
  const { config } = demoCloud()
  return createRemoteHost({ dataDir, config, appVersion: '0.1.0', pcName, openUrl: standInBrowser() })
}

/** A cloud and a relay on this PC, and an account to which the application is signed in. */
export const cloud: DemoPart = {
  async start() {
    running = await startCloud({ record: false, liveRooms: true, secureStorage: true })
    await signInAt(String(process.env.PELMORIA_USER_DATA))
    const env: Record<string, string> = running.env
    // The browser must trust the storage of room files and also the demo's shop, which has set its key earlier.
    const keys = [process.env.PELMORIA_TRUSTED_KEY, env.PELMORIA_TRUSTED_KEY]
    return { ...env, PELMORIA_TRUSTED_KEY: keys.filter(Boolean).join() }
  },
}
