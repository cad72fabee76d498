import { copyFileSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { managedBin, networkHome } from '@pelmoria/engine/basics'
import { changeSettings, NETWORK_PROGRAM, type NetworkSettings, serve } from '@pelmoria/stand-ins/network'
import { type ApplicationOptions, StartedApplication } from './started-application'
import { VirtualScreen } from './virtual-screen'

/** Starts the application on a virtual screen, as a member of a team. `folder` is its home folder. */
export const startInTeam = async (
  folder: string,
  team: NetworkSettings,
  env: NodeJS.ProcessEnv = {},
  options?: ApplicationOptions,
) => {
  const bin = managedBin(folder, process.platform)
  const home = networkHome(folder, {})
  mkdirSync(path.dirname(bin), { recursive: true })
  copyFileSync(NETWORK_PROGRAM, bin)
  changeSettings(home, team)
  const daemon = await serve([home])
  const screen = await VirtualScreen.open()
  const ownEnv = {
    ...process.env,
    ...env,
    HOME: folder,
    DISPLAY: screen.display,
    WAYLAND_DISPLAY: undefined,
    DBUS_SESSION_BUS_ADDRESS: undefined,
  }
  const application = new StartedApplication(folder, ownEnv, options)
  const close = async () => {
    application.killAll()
    await application.ended
    screen.close()
    await daemon.close()
  }
  return { application, screen, close }
}

/** Runs in the page: how many animation frames the page requests while two are drawn. */
export const FRAME_REQUESTS = `new Promise((resolve) => {
  const request = requestAnimationFrame
  let count = 0
  globalThis.requestAnimationFrame = (frame) => (count++, request(frame))
  request(() => request(() => {
    globalThis.requestAnimationFrame = request
    resolve(count)
  }))
})`
