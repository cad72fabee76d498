import { writeSync } from 'node:fs'
import { chmod, stat } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { Socket } from 'node:net'
import type { SpawnPty } from '@pelmoria/engine'

const require = createRequire(import.meta.url)

const F_SETFD = 2
const FD_CLOEXEC = 1

/** How long a terminal that takes no more text is left alone. */
const FULL_MS = 10

/** In a command line like "/usr/bin/ssh" or "tmux: client". */
const PROGRAM_NAME = /[^/\s:]+(?=[\s:]|$)/

/** Starts a program on a pseudo-terminal. */
export const spawnPty: SpawnPty = async (program, args, options) => {
  if (process.platform === 'darwin') await allowLauncher().catch(() => {}) // the start then says what is wrong
  // Unlike `import`, this tries again after a failed load.
  const { spawn }: typeof import('@lydell/node-pty') = require('@lydell/node-pty')
  const pty = spawn(program, args, { name: 'xterm-256color', ...options })
  const { fd, _socket } = pty as typeof pty & { fd: number; _socket: Socket }
  const onWindows = process.platform === 'win32'
  if (onWindows) hearPipes(pty)
  else closeOnExec(fd)
  return {
    get pid() {
      return pty.pid
    },
    get foreground() {
      return onWindows ? 0 : foregroundOf(fd)
    },
    get program() {
      return onWindows ? '' : (PROGRAM_NAME.exec(pty.process)?.[0] ?? '')
    },
    get gathersLines() {
      return !onWindows && gathersLines(fd)
    },
    onData: (listener) => pty.onData(listener),
    // The package reports code 0 for a program that a signal has ended; shells write that as 128 and the signal.
    onExit: (listener) =>
      pty.onExit(({ exitCode, signal }) => listener({ exitCode: signal ? 128 + signal : exitCode })),
    write: onWindows ? (data) => pty.write(data) : patientWriter(fd, _socket),
    resize: (cols, rows) => {
      // Windows does it only once the shell has spoken, and where nobody could catch the failure if it has ended by then.
      if (cols !== pty.cols || rows !== pty.rows) pty.resize(cols, rows)
    },
    pause: () => pty.pause(),
    resume: () => pty.resume(),
    kill: (signal) => {
      if (!onWindows) pty.kill(signal)
      else if (!signal) pty.kill() // it has no signals, and the first call has ended all that runs there
    },
  }
}

/**
 * A terminal takes only some text ahead of its program. The package's own way to write then tries again without a
 * pause, and with a long paste the whole application would stand still until the program reads on.
 */
const patientWriter = (fd: number, terminal: Socket) => {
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
    if (waiting.length > 0) timer = setTimeout(write, FULL_MS)
  }
  return (data: string) => {
    waiting = Buffer.concat([waiting, Buffer.from(data)])
    if (!timer) write()
  }
}

/**
 * On Windows a key that is typed just after the shell has ended breaks a pipe. The package has no ear for that, and an
 * error that nobody hears would end the application.
 */
const hearPipes = (pty: object): void => {
  const { inSocket, outSocket } = (pty as { _agent: Record<'inSocket' | 'outSocket', Socket> })._agent
  for (const pipe of [inSocket, outSocket]) pipe.on('error', () => {})
}

const systemCalls = new Map<string, (...args: unknown[]) => number>()

/** What Node itself has no calls for. Each is made ready once, since that takes memory for good. */
const systemCall = (declaration: string) => {
  const known = systemCalls.get(declaration)
  if (known) return known
  const koffi: typeof import('koffi').default = require('koffi')
  const call = koffi.load(null).func(declaration)
  systemCalls.set(declaration, call)
  return call
}

const foregroundOf = (fd: number): number => {
  try {
    return Math.max(0, systemCall('int tcgetpgrp(int)')(fd))
  } catch {
    return 0
  }
}

/** Where a terminal's settings hold its local modes, and which of them gathers lines (ICANON). */
const LOCAL_MODES = process.platform === 'darwin' ? { at: 24, lines: 0x100 } : { at: 12, lines: 0x2 }

const gathersLines = (fd: number): boolean => {
  const settings = Buffer.alloc(256)
  try {
    systemCall('int tcgetattr(int, _Out_ uint8_t *)')(fd, settings)
  } catch {
    return false
  }
  return (settings.readUInt32LE(LOCAL_MODES.at) & LOCAL_MODES.lines) !== 0
}

/** The package leaves its end of the terminal open in every later child, so an agent could type into it unasked. */
const closeOnExec = (fd: number): void => {
  try {
    systemCall('int fcntl(int, int, ...)')(fd, F_SETFD, 'int', FD_CLOEXEC)
  } catch (error) {
    console.error('[pelmoria] a terminal stays open in later children', error)
  }
}

/** On macOS the package starts programs through a launcher, which an installation may leave without its execute bits. */
const allowLauncher = async (): Promise<void> => {
  const launcher = require.resolve(`@lydell/node-pty-darwin-${process.arch}/spawn-helper`)
  if (((await stat(launcher)).mode & 0o111) === 0) await chmod(launcher, 0o755)
}
