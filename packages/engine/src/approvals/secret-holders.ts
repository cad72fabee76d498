// Everything that can contain secrets: folders, paths, and programs that print them. Access needs consent in every
// approval mode, since no agent may see a value of the vault.

import { programName } from './shell/guess-commands'
import { always, has } from './shell/read-options'

type Test = (args: readonly string[]) => boolean

interface Pc {
  platform: NodeJS.Platform
  env: NodeJS.ProcessEnv
  inHome(...parts: string[]): string
}

interface SecretHolder {
  folders?(pc: Pc): string[]
  /** Programs that can print a secret, each with a test for the arguments that do so. */
  printers?: [program: RegExp, prints: Test][]
  /** Words in a script or in a call of a system service that show that it reads the secret. */
  mentions?: RegExp
}

/** Options of ps with a value: the rest of the word or, after the last letter, the next word. */
const PS_VALUE = /^(--(?:sort|format|[uU]ser|p?pid|tty)|-?[a-zA-Z]*[oOCpqk]|-[^uUgGst]*[uUgGst])$/
/** These cannot stand beside "-e", which has another meaning without its dash. */
const PS_UNDASHED = /[hnvxSX\d]/

/**
 * "ps e" and "ps -E" print the environment of other programs. If ps cannot read its dashed options, as in "ps -e -x",
 * it reads all of them as if they had no dash.
 */
const psShowsEnvironment: Test = (args) => {
  if (args.some((arg) => arg.includes('environ'))) return true
  let dashed = ''
  let lacksValue = false
  for (let index = 0; index < args.length; index++) {
    const arg = args[index] ?? ''
    const letters = /^-?([a-zA-Z\d]*?)(?:[oOCpqk]|[^a-zA-Z\d]|$)/.exec(arg)?.[1] ?? ''
    if (arg.startsWith('-')) dashed += letters
    else if (letters.includes('e')) return true
    if (!PS_VALUE.test(arg)) continue
    const next = args[index + 1]
    // Only a sort key may begin with a dash.
    if (next !== undefined && (/^--|k$/.test(arg) || !next.startsWith('-'))) index++
    else lacksValue = true
  }
  return dashed.includes('E') || (dashed.includes('e') && (lacksValue || PS_UNDASHED.test(dashed)))
}

/** Without a process id, debuggers start a new program instead. Its own arguments follow the word `end`. */
const attaches =
  (end?: string): Test =>
  (args) => {
    const at = end === undefined ? -1 : args.indexOf(end)
    return has(/^-p|^--(?:attach-)?pid|attach|^\d+$/)(at < 0 ? args : args.slice(0, at))
  }

const ownKeys: SecretHolder = {
  folders: ({ platform, env, inHome }) => [
    env.PELMORIA_NETWORK_HOME?.trim() || inHome('.pelmoria', 'network'),
    env.PELMORIA_AGENT_HOME?.trim() || inHome('.pelmoria', 'agent'),
    ...(platform === 'darwin' ? ['/Library/Application Support/pelmoria/agent'] : []),
    ...(platform === 'win32' && env.ProgramData ? [`${env.ProgramData}\\pelmoria\\agent`] : []),
    inHome('.pelmoria', 'keys'),
    inHome('.pelmoria', 'store-browser'),
  ],
}

const keychain: SecretHolder = {
  folders: ({ platform, inHome }) => {
    if (platform === 'darwin') return [inHome('Library', 'Keychains')]
    if (platform === 'win32') return []
    return [inHome('.local', 'share', 'keyrings')]
  },
  printers: [
    [/^secret-tool$/, has(/^(?:lookup|search)$/)],
    [/^security$/, has(/^(?:find-.*password|dump-keychain|export|-i)$/)],
    [/^(?:kwallet-query|kwalletcli|get-storedcredential|get-secret)$/, always],
    [/^keyring$/, has(/^get$/)],
    [/^keyctl$/, has(/^(?:print|pipe|read)$/)],
  ],
  mentions: /\borg\.(?:freedesktop\.secrets?|kde\.kwallet)/i,
}

const processes: SecretHolder = {
  printers: [
    [/^ps$/, psShowsEnvironment],
    [/^(?:gcore|procdump(?:64)?)$/, always],
    [/^coredumpctl$/, has(/^(?:dump|debug|gdb)$/)],
    [/^gdb$/, attaches('--args')],
    [/^lldb$/, attaches('--')],
    [/^(?:jcmd|jmap|jinfo)$/, attaches()],
    [/^(?:strace|ltrace|py-spy)$/, has(/^-[a-zA-Z]*p(?:\d|$)|^--(?:attach|pid)/)],
  ],
  mentions: /\bMiniDump/i,
}

/** The clipboard counts as secret only for some time after a copy from the vault. */
const clipboard: SecretHolder = {
  printers: [[/^(?:xclip|xsel|wl-paste|gcb|copyq|gpaste-client|cliphist)$/, always]],
  mentions: /clipboard|pbpaste|pyperclip|klipper/i,
}

const ALWAYS = [ownKeys, keychain, processes]

export const secretFolders = (pc: Pc): string[] => ALWAYS.flatMap(({ folders }) => folders?.(pc) ?? [])

/**
 * Matches paths to the environment, memory and open files of a process. The process may be a number, "self", a variable
 * or a pattern.
 */
export const PROCESS_PATH =
  /^\/proc\/(?:[^/]+\/(?:task\/[^/]+\/)?(?:(?:cwd|root|fd|map_files|environ|mem)(?:\/|$)|[*?{])|kcore$)/

/** The folders above a `PROCESS_PATH`. The process may be "self", a number, a pattern or a variable. */
export const ABOVE_PROCESS_PATH =
  /^\/(?:proc(?:\/(?:[^a-z/][^/]*|self|thread-self)(?:\/task(?:\/[^/]+)?)?)?)?$/

const STARTS_PROGRAM = /^(?:xargs|parallel|watch|entr|flock|script|unbuffer|start-process)$/
export const FIND_STARTS = /^-(?:exec|ok)(?:dir)?$/

/** Whether a command, given as its words, prints a secret. */
export const printsSecret = (
  words: readonly string[],
  /** `copied`: a secret was just copied from the vault. `runsText`: an argument may be a script. */
  { copied = false, runsText = false } = {},
): boolean => {
  const names = words.map(programName)
  const startsAny = STARTS_PROGRAM.test(names[0] ?? '')
  const isStarted = (index: number) => index === 0 || startsAny || FIND_STARTS.test(words[index - 1] ?? '')
  return (copied ? [...ALWAYS, clipboard] : ALWAYS).some(
    ({ printers = [], mentions }) =>
      printers.some(([program, prints]) => {
        const at = names.findIndex((name, index) => program.test(name) && isStarted(index))
        return at >= 0 && prints(words.slice(at + 1))
      }) ||
      (runsText && mentions !== undefined && words.some((word) => mentions.test(word))),
  )
}
