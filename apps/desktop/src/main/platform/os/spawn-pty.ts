import { writeSync } from 'node:fs'
import { chmod, stat } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { Socket } from 'node:net'
import type { SpawnPty } from '@pelmoria/engine'

const require = createRequire(import.meta.url)

const F_SETFD = 2
const FD_CLOEXEC = 1

/** How long to wait before writing again to a terminal whose buffer is full. */
const RETRY_MS = 10

/** Finds the program's name in a command line like "/usr/bin/ssh" or "tmux: client". */
const PROGRAM_NAME = /[^/\s:]+(?=[\s:]|$)/

/** Starts a program on a pseudo-terminal. */
export const spawnPty: SpawnPty = async (program, args, options) => {
  // If this fails, `spawn` below throws an error with the reason.
  if (process.platform === 'darwin') await allowLauncher().catch(() => {})
  // Unlike `import`, `require` can load a package again after a failed attempt.
  const { spawn }: typeof import('@lydell/node-pty') = require('@lydell/node-pty')
  const pty = spawn(program, args, { name: 'xterm-256color', ...options })
  const { fd, _socket } = pty as typeof pty & { fd: number; _socket: Socket }
  const onWindows = process.platform === 'win32'
  if (onWindows) ignorePipeErrors(pty)
  else closeOnExec(fd)
  return {
    get pid() {
      return pty.pid
    },
    get foreground() {
      return onWindows ? 0 : foregroundGroupOf(fd)
    },
    get program() {
      return onWindows ? '' : (PROGRAM_NAME.exec(pty.process)?.[0] ?? '')
    },
    get inLineMode() {
      return !onWindows && isInLineMode(fd)
    },
    onData: (listener) => pty.onData(listener),
    // For a program that a signal has ended, the package reports code 0. Shells report 128 plus the signal's number.
    onExit: (listener) =>
      pty.onExit(({ exitCode, signal }) => listener({ exitCode: signal ? 128 + signal : exitCode })),
    write: onWindows ? (data) => pty.write(data) : nonBlockingWriter(fd, _socket),
    resize: (cols, rows) => {
      // Skip needless calls. On Windows the package delays them until the shell's first output, and if the shell has
      // ended by then, the error cannot be caught.
      if (cols !== pty.cols || rows !== pty.rows) pty.resize(cols, rows)
    },
    pause: () => pty.pause(),
    resume: () => pty.resume(),
    kill: (signal) => {
      if (!onWindows) pty.kill(signal)
      // Windows has no signals. A call without one ends all processes in the terminal.
      else if (!signal) pty.kill()
    },
  }
}

/**
 * Writes to a terminal without blocking. A terminal buffers only some text until its program reads it. The package's
 * own `write` then retries in a busy loop, so a long paste would freeze the whole application.
 */
const nonBlockingWriter = (fd: number, terminal: Socket) => {
  let waiting = Buffer.alloc(0)
  let timer: NodeJS.Timeout | undefined
  const write = () => {
    timer = undefined
    if (terminal.destroyed) return
    try {
      waiting = waiting.subarray(writeSync(fd, waiting))
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EAGAIN') waiting = Buffer.alloc(0) // the program has ended
    }
    if (waiting.length > 0) timer = setTimeout(write, RETRY_MS)
  }
  return (data: string) => {
    waiting = Buffer.concat([waiting, Buffer.from(data)])
    if (!timer) write()
  }
}

/**
 * On Windows a key press right after the end of the shell breaks a pipe. The package does not listen for that error,
 * which would end the application.
 */
const ignorePipeErrors = (pty: object): void => {
  const { inSocket, outSocket } = (pty as { _agent: Record<'inSocket' | 'outSocket', Socket> })._agent
  for (const pipe of [inSocket, outSocket]) pipe.on('error', () => {})
}

const systemCalls = new Map<string, (...args: unknown[]) => number>()

/**
 * Calls a C function that Node.js does not offer. Each function is loaded only once, since its memory is never freed.
 */
const systemCall = (declaration: string) => {
  const known = systemCalls.get(declaration)
  if (known) return known
  const koffi: typeof import('koffi').default = require('koffi')
  const call = koffi.load(null).func(declaration)
  systemCalls.set(declaration, call)
  return call
}

/** The terminal's foreground process group; 0 if unknown. */
const foregroundGroupOf = (fd: number): number => {
  try {
    return Math.max(0, systemCall('int tcgetpgrp(int)')(fd))
  } catch {
    return 0
  }
}

/** Byte offset of `c_lflag` in the termios struct, and its ICANON flag (line input). */
const LOCAL_MODES = process.platform === 'darwin' ? { at: 24, lines: 0x100 } : { at: 12, lines: 0x2 }

const isInLineMode = (fd: number): boolean => {
  const settings = Buffer.alloc(256)
  try {
    systemCall('int tcgetattr(int, _Out_ uint8_t *)')(fd, settings)
  } catch {
    return false
  }
  return (settings.readUInt32LE(LOCAL_MODES.at) & LOCAL_MODES.lines) !== 0
}

/**
 * Closes the terminal's file descriptor in child processes. The package leaves it open in every later child, so an
 * agent could type into the terminal.
 */
const closeOnExec = (fd: number): void => {
  try {
    systemCall('int fcntl(int, int, ...)')(fd, F_SETFD, 'int', FD_CLOEXEC)
  } catch (error) {
    console.error('[pelmoria] a terminal stays open in later children', error)
  }
}

/**
 * On macOS the package starts programs through a helper program. Some installations remove its execute permission, so
 * this restores it.
 */
const allowLauncher = async (): Promise<void> => {
  const launcher = require.resolve(`@lydell/node-pty-darwin-${process.arch}/spawn-helper`)
  if (((await stat(launcher)).mode & 0o111) === 0) await chmod(launcher, 0o755)
}
