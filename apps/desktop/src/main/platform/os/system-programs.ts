import { type SpawnOptions, spawn } from 'node:child_process'

/** A program with its arguments. Nothing passes through a shell, so that texts and paths stay what they are. */
export type Command = [program: string, ...args: string[]]

interface RunOptions extends Pick<SpawnOptions, 'windowsVerbatimArguments'> {
  /** Holds the program's process id while it runs. */
  running?: Set<number>
}

/** The exit code of zenity and kdialog when they show nothing: without a Korean locale, zenity refuses our texts. */
const UNUSABLE = 255

/** The output of the first of these programs that is installed and usable; undefined when none is. */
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
    // Without a console of ours, PowerShell would show one of its own. Explorer would hide the folder with it.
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

/** Starts a program that lives on without us. False when it is missing or gives up at once. */
export function launch([program, ...args]: Command): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    child.unref()
    child.once('error', () => resolve(false))
    child.once('exit', (code) => resolve(code === 0))
    setTimeout(() => resolve(true), 3000).unref()
  })
}
