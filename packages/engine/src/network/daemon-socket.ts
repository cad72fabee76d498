import { realpathSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import path from 'node:path'
import { entryStatus } from '../core'
import { accessError, ownerError } from './own-files'

/** A longer path is replaced by one in /tmp, since systems limit the length of a socket's path. */
const MAX_SOCKET_PATH = 99
const SHARED_FOLDER = 'pelmoria-network-'

interface Machine {
  platform?: NodeJS.Platform
  uid?: number
}

/** The socket or pipe on which the daemon with this home folder listens. */
export const socketPath = (
  home: string,
  { platform = process.platform, uid = process.getuid?.() }: Machine = {},
): string => {
  if (platform === 'win32') return `\\\\.\\pipe\\pelmoria-network-${fnv1a(realHome(home))}`
  const socket = path.posix.join(home, 'network.sock')
  return socket.length <= MAX_SOCKET_PATH ? socket : `/tmp/${SHARED_FOLDER}${uid ?? 0}/${fnv1a(socket)}.sock`
}

/** The home folder as the daemon knows it: without links, and on Windows without the prefix "\\?\". */
const realHome = (home: string): string => {
  try {
    return realpathSync.native(home).replace(/^\\\\\?\\/, '')
  } catch {
    return home // The daemon has not created the folder yet.
  }
}

/** A short hash of a text: FNV-1a with 64 bits, as the daemon computes it. */
const fnv1a = (text: string): string => {
  let hash = 0xcbf29ce484222325n
  for (const byte of Buffer.from(text)) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  return hash.toString(16).padStart(16, '0')
}

/** Returns why another user could be listening at the socket. Null if the socket can be trusted. */
export const untrustedSocket = (
  socket: string,
  { platform = process.platform, uid = process.getuid?.() }: Machine = {},
): string | null => {
  if (platform === 'win32' || uid === undefined) return null
  const folder = path.dirname(socket)
  return (
    (path.basename(folder).startsWith(SHARED_FOLDER) ? folderError(folder, uid) : null) ??
    socketFileError(socket, uid)
  )
}

/** Returns why the folder in /tmp cannot be trusted, or null. Any user can create a folder there. */
const folderError = (folder: string, uid: number): string | null => {
  const stats = entryStatus(folder)
  if (!stats) return `no folder ${folder}`
  if (!stats.isDirectory()) return `${folder} is not a folder`
  return ownerError(folder, stats, uid) ?? accessError(folder, stats)
}

const socketFileError = (socket: string, uid: number): string | null => {
  const stats = entryStatus(socket)
  if (!stats) return `no socket ${socket}`
  return stats.isSocket() ? ownerError(socket, stats, uid) : `${socket} is not a socket`
}

export const trustedConnect = (socket: string): Socket => {
  const why = untrustedSocket(socket)
  if (why !== null) throw new Error(`pelmoria-network socket refused: ${why}`)
  return connect(socket)
}
