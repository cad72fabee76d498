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

const PS_TAKES_VALUE = /^-[aAefwx]*[oOCuUp]$|^[auxw]*o$|^--(?:sort|format|user|pid|ppid)$/

/** "ps e" and "ps -E" print the environment of other programs. Together with "x", ps reads "-e" as "e". */
const psShowsEnvironment: Test = (args) =>
  args.some(
    (arg, index) =>
      arg.includes('environ') ||
      (!PS_TAKES_VALUE.test(args[index - 1] ?? '') &&
        /^[a-zA-Z]*e|^-[a-zA-Z]*E|^-(?=[a-zA-Z]*x)[a-zA-Z]*e/.test(arg)),
  )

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
    // Without a process id these programs start a new program instead.
    [/^(?:gdb|lldb|jcmd|jmap|jinfo)$/, has(/^-p|^--(?:attach-)?pid|attach|^\d+$/)],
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
const FIND_STARTS = /^-(?:exec|ok)(?:dir)?$/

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
