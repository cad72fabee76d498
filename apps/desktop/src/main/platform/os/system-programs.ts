import { type SpawnOptions, spawn } from 'node:child_process'

/** A program with its arguments. It is started without a shell, so texts and paths need no escaping. */
export type Command = [program: string, ...args: string[]]

interface RunOptions extends Pick<SpawnOptions, 'windowsVerbatimArguments'> {
  /** Contains the program's process id while it runs. */
  running?: Set<number>
}

/**
 * The exit code of zenity and kdialog when they could not show the dialog. Without a Korean locale, zenity refuses our
 * texts.
 */
const UNUSABLE = 255

/**
 * Runs the first of these programs that is installed and usable, and returns its output. Undefined if there is none.
 */
export async function runFirst(
  commands: Command[],
  options: RunOptions = {},
): Promise<{ code: number; output: string } | undefined> {
  for (const command of commands) {
    const result = await run(command, options)
    if (result && result.code !== UNUSABLE) return result
  }
  return undefined
}

function run(
  [program, ...args]: Command,
  { running, ...options }: RunOptions,
): Promise<{ code: number; output: string } | undefined> {
  return new Promise((resolve, reject) => {
    // Hides the console window that PowerShell would open. For Explorer the option would hide the folder too.
    const windowsHide = program === 'powershell.exe'
    const child = spawn(program, args, { ...options, windowsHide, stdio: ['ignore', 'pipe', 'ignore'] })
    const { pid } = child
    if (pid !== undefined) {
      running?.add(pid)
      child.once('exit', () => running?.delete(pid))
    }
    let output = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text
    })
    child.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'ENOENT' ? resolve(undefined) : reject(error),
    )
    child.once('close', (code) => resolve({ code: code ?? 1, output }))
  })
}

/** Starts a program that keeps running after this process. False when it is missing or fails right away. */
export function launch([program, ...args]: Command): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    child.unref()
    child.once('error', () => resolve(false))
    child.once('exit', (code) => resolve(code === 0))
    setTimeout(() => resolve(true), 3000).unref()
  })
}
