import { createHash, randomBytes } from 'node:crypto'
import { lstatSync, mkdirSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { userInfo } from 'node:os'
import path from 'node:path'
import { networkHome, writePrivateFile } from '@pelmoria/engine/basics'
import { HELPER } from './helper'
import { type PopupUi, serveConnection } from './popup-connection'

/** Node.js would truncate a longer path without an error. macOS has the lowest limit. */
const SOCKET_PATH_MAX = 103

interface Machine {
  /** The person's home folder. */
  home: string
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
}

interface ServeOptions extends Machine {
  /** Called with the reason when the socket for the team network's daemon could not be opened or registered. */
  onError(error: unknown): void
}

export const popupSocket = ({ home, env, platform }: Machine): string => {
  const chosen = env.PELMORIA_APP_POPUP_SOCKET?.trim()
  if (chosen) return chosen
  if (platform !== 'win32') return path.join(home, '.pelmoria', 'app-popup.sock')
  // All users share the names of pipes. With a random part, no other user can guess the name and take it first.
  const person = createHash('sha256').update(userAndHome(home)).digest('hex').slice(0, 16)
  return `\\\\.\\pipe\\pelmoria-app-popup-${person}-${randomBytes(16).toString('hex')}`
}

const userAndHome = (home: string): string => {
  try {
    return `${userInfo().username}|${home}`
  } catch {
    return home // an account without a name
  }
}

/**
 * Listens for the daemon's helper and registers the helper's command in the daemon's app.json. Returns a function that
 * undoes both.
 */
export const servePopups = (ui: PopupUi, options: ServeOptions): (() => void) => {
  const { home, env, platform, onError } = options
  const socketPath = popupSocket(options)
  const key = randomBytes(32).toString('hex')
  const registration = path.join(networkHome(home, env), 'app.json')
  const server = createServer((socket) => serveConnection(socket, key, ui, platform))
  let state: 'starting' | 'registered' | 'stopped' = 'starting'

  const stop = () => {
    const registered = state === 'registered'
    state = 'stopped'
    server.close() // this also removes the socket file
    if (registered) rmSync(registration, { force: true })
  }
  const fail = (error: unknown) => {
    if (state !== 'starting') return
    stop()
    onError(error)
  }
  const register = () => {
    if (state !== 'starting') return
    try {
      mkdirSync(path.dirname(registration), { recursive: true, mode: 0o700 })
      const command = [process.execPath, '-e', HELPER]
      const helperEnv = { PELMORIA_APP_POPUP_SOCKET: socketPath, PELMORIA_APP_POPUP_SECRET: key }
      writePrivateFile(registration, JSON.stringify({ pid: process.pid, command, env: helperEnv }))
    } catch (error) {
      return fail(error)
    }
    state = 'registered'
  }

  try {
    if (platform !== 'win32') prepareSocketPath(socketPath)
    server.on('error', fail).listen(socketPath, register)
  } catch (error) {
    fail(error)
  }
  return stop
}

/** Creates the socket's folder, and removes the socket file of a run that crashed. */
const prepareSocketPath = (place: string): void => {
  if (Buffer.byteLength(place) > SOCKET_PATH_MAX)
    throw new Error(`the path is too long for a socket: ${place}`)
  mkdirSync(path.dirname(place), { recursive: true })
  if (lstatSync(place, { throwIfNoEntry: false })?.isSocket()) rmSync(place)
}
