import { chmod, stat } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { SpawnPty } from '@pelmoria/engine'

const require = createRequire(import.meta.url)

const F_SETFD = 2
const FD_CLOEXEC = 1

/** Starts a program on a pseudo-terminal. */
export const spawnPty: SpawnPty = async (program, args, options) => {
  if (process.platform === 'darwin') await allowLauncher().catch(() => {}) // the start then says what is wrong
  // Unlike `import`, this tries again after a failed load.
  const { spawn }: typeof import('@lydell/node-pty') = require('@lydell/node-pty')
  const pty = spawn(program, args, { name: 'xterm-256color', ...options })
  const { fd } = pty as typeof pty & { fd: number }
  if (process.platform !== 'win32') closeOnExec(fd)
  return {
    get pid() {
      return pty.pid
    },
    get foreground() {
      return process.platform === 'win32' ? 0 : foregroundOf(fd)
    },
    onData: (listener) => pty.onData(listener),
    // The package reports code 0 for a program that a signal has ended; shells write that as 128 and the signal.
    onExit: (listener) =>
      pty.onExit(({ exitCode, signal }) => listener({ exitCode: signal ? 128 + signal : exitCode })),
    write: (data) => pty.write(data),
    resize: (cols, rows) => pty.resize(cols, rows),
    pause: () => pty.pause(),
    resume: () => pty.resume(),
    kill: (signal) => {
      if (process.platform !== 'win32') pty.kill(signal)
      else if (!signal) pty.kill() // it has no signals, and the first call has ended all that runs there
    },
  }
}

/** What Node itself has no calls for. */
const systemCall = (declaration: string) => {
  const koffi: typeof import('koffi').default = require('koffi')
  return koffi.load(null).func(declaration)
}

const foregroundOf = (fd: number): number => {
  try {
    return Math.max(0, systemCall('int tcgetpgrp(int)')(fd))
  } catch {
    return 0
  }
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
