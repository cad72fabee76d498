import { existsSync } from 'node:fs'
import { posix } from 'node:path'
import { printsSecret } from '../secret-holders'
import { type GuessedCommand, type GuessedWord, guessCommands, unwrap } from '../shell/guess-commands'
import {
  type FollowsLinks,
  followsLinks,
  mayRunScript,
  opensNamed,
  type PathUse,
  pathUses,
  writtenPaths,
} from '../shell/path-operands'
import { controlFileTest } from './control-files'
import { matchFiles } from './match-files'
import { mentionsKey } from './note-mentions'
import { hasSecretName, namesSecret, type SecretPaths, type SecretTest } from './secret-paths'
import { textField } from './tool-input'

// Limits for one command line, so that the engine does not stall. A line with more paths than this needs consent.
const MOST_PATHS = 1000
/** How many folders may be listed and files found, in total, to expand the line's patterns. */
const MOST_MATCHES = 1000
/** How many folders the line's "cd" commands may lead to, in total. */
const MOST_FOLDERS = 16
const LONGEST_PATH = 4096

/** Variables that the shell sets itself. */
const SHELL_VARIABLE = /^(?:_|PWD|OLDPWD)$/
const HOME: GuessedWord = { text: '~', pattern: false, unknown: false }
const HERE: GuessedWord = { ...HOME, text: '.' }
const STANDARD_STREAM = /^\/dev\/(?:std(?:in|out|err)|fd\/\d+)$/
/** The "cd" commands of all shells, also the aliases in PowerShell. */
const ENTERS_FOLDER = /^(?:cd|pushd|chdir|sl|set-location|push-location)$/i
const FOLDER_OPTION = /^-(?:[LPeqs]+|-|(?:literal)?path)$/i

/**
 * A glob in place of a process id, as in "/proc/1?/environ". It is replaced by one process, since the rules are the
 * same for every process.
 */
const ANY_PROCESS = /^\/proc\/[^/]*[*?[][^/]*/

/** An unknown beginning of a path may be the home folder or, before "/environ", a process's folder in /proc. */
const withGuessedStart = (path: GuessedWord): GuessedWord[] => {
  const { text, unknown } = path
  if (!unknown || !text.startsWith('/')) return []
  return [`~${text}`, ...(text === '/environ' ? [`/proc/0${text}`] : [])].map((text) => ({
    ...path,
    text,
  }))
}

const commandPrintsSecret = ({ args }: GuessedCommand, copied: boolean): boolean => {
  const words = unwrap(args).map(({ text }) => text)
  return printsSecret(words, { copied, runsText: mayRunScript(words[0] ?? '') })
}

export interface FollowedPath {
  path: string
  how: FollowsLinks
}

/** The files that a shell call uses, checked by the same rules as those of the reading and writing tools. */
export class ShellPaths {
  /** Whether the line reads a file that cannot be known from its text. */
  unclear = false
  /** Every folder in which the shell may be after the line. */
  readonly visited = new Set<string>()
  /** Whether all commands of the line were expanded. A line that is too long for that needs consent. */
  private readonly complete: boolean
  private readonly line: string
  /** Each command with the folders in which it may run. */
  private readonly commands: [GuessedCommand, string[]][]
  /**
   * Whether the call sets its own working folder. Otherwise an earlier call may have changed the shell's folder, so
   * relative paths of written files are uncertain.
   */
  private readonly isPlaced: boolean
  /** Whether a command may open the files whose names another one prints. */
  private opensListedFiles: boolean | undefined
  private pathsLeft = MOST_PATHS
  private matchesLeft = MOST_MATCHES

  constructor(
    tool: string,
    input: unknown,
    private readonly cwd: string,
    private readonly secrets: SecretPaths,
  ) {
    const command = textField(input, 'command')
    const isPowerShell = tool === 'PowerShell'
    this.line = isPowerShell
      ? command.replaceAll('\\', '/').replace(/\$env:(\w+)|\$\{env:(\w+)\}/gi, '$${$1$2}')
      : command
    const inherited = (name: string) =>
      SHELL_VARIABLE.test(name) ? undefined : /^[?!$]$/.test(name) ? '0' : secrets.variable(name)
    const { commands, complete } = guessCommands(this.line, inherited, !isPowerShell)
    this.complete = complete
    // `input.cwd` is set only for a command that runs in another folder.
    const start = secrets.paths.resolve(cwd, textField(input, 'cwd'))
    this.isPlaced = start !== secrets.paths.resolve(cwd, '')
    this.commands = this.locateCommands(commands, start)
  }

  /** Whether the call may read or print a secret. Also true if the line is too long to be checked. */
  readsSecret(): boolean {
    const namesVaultKey = (text: string) => /vault\.key/i.test(text)
    if (namesVaultKey(this.line) || !this.complete) return true
    const reaches = this.secrets.secretTest(this.cwd)
    const copied = this.secrets.onClipboard()
    const found = this.commands.some(
      ([command, folders]) =>
        command.args.some(({ text }) => namesVaultKey(text)) ||
        commandPrintsSecret(command, copied) ||
        this.usesOf(command).some((use) => this.usesSecret(use, folders, reaches)),
    )
    return found || this.mentionsKey(reaches) || this.pathsLeft < 0
  }

  /** The folders in which git may work, also those named as in "git -C folder". */
  gitFolders(): string[] {
    const named = this.commands.flatMap(([{ args }, folders]) => {
      const [program, option, folder] = unwrap(args)
      const isNamed = program?.text === 'git' && option?.text === '-C'
      return isNamed && folder ? this.foldersNamed(folder, folders) : []
    })
    return [...this.visited, ...named]
  }

  /** The paths below which the call would follow links. */
  followedPaths(): FollowedPath[] {
    return this.commands.flatMap(([command, folders]) => {
      const how = followsLinks(command, this.opensListed())
      if (how === null) return []
      // git lists the files of its own folder, whatever its arguments.
      const uses = how === 'tracked' ? [{ path: HERE, descends: true }] : this.usesOf(command)
      const paths = uses.flatMap(({ path, descends }) => (descends ? this.filesOf(path, folders) : []))
      return paths.map((path) => ({ path, how }))
    })
  }

  private opensListed(): boolean {
    this.opensListedFiles ??= this.commands.some(([command]) => opensNamed(command))
    return this.opensListedFiles
  }

  /**
   * What a command does with its paths. Listing the names of key files is harmless unless another command opens the
   * listed files.
   */
  private usesOf(command: GuessedCommand): PathUse[] {
    const uses = pathUses(command)
    if (this.opensListed()) return uses
    return uses.flatMap((use) => (use.printsPath ? [] : use.lists ? { ...use, descends: false } : use))
  }

  /** Whether the call would print a secret only because one was just copied. */
  printsClipboard(): boolean {
    return this.commands.some(
      ([command]) => commandPrintsSecret(command, true) && !commandPrintsSecret(command, false),
    )
  }

  /**
   * Whether the line writes "@" and the path of a key file into another file. An agent program that reads that file as
   * a note would also read the key.
   */
  private mentionsKey(reaches: SecretTest): boolean {
    const words = this.commands.flatMap(([{ args }]) => args.map(({ text }) => text))
    const text = [this.line, ...words].join('\n')
    if (!text.includes('@')) return false
    return mentionsKey(text, this.writtenFiles(), this.secrets.paths, (file) =>
      reaches(file, { reads: true, descends: false }),
    )
  }

  /**
   * The files that the line writes. A pattern stands for every file that it matches, not only for those named like
   * secrets.
   */
  writtenFiles(): string[] {
    const anyName = () => true
    return this.commands.flatMap(([command, folders]) =>
      writtenPaths(command).flatMap((path) => this.filesOf(path, folders, anyName, this.isPlaced)),
    )
  }

  /**
   * Whether the line would change what git or an agent program runs without asking. Also true if its patterns match too
   * many files to check.
   */
  writesControlFile(): boolean {
    const written = this.writtenFiles()
    if (written.length === 0) return false
    return this.matchesLeft < 0 || written.some(controlFileTest(this.secrets.paths, this.cwd))
  }

  /** Whether a command may reveal a secret by what it does with this path. `reaches` tests one file or folder. */
  private usesSecret(use: PathUse, folders: string[], reaches: SecretTest): boolean {
    const { path, reads = false, descends = false, skims, ifExists } = use
    const { text, pattern } = path
    if (use.filter) return namesSecret(text)
    if (STANDARD_STREAM.test(text)) return false
    if (use.printsPath) return this.filesOf(path, folders).some((file) => reaches(file, { reads, descends }))
    if (path.unknown || /^~[^/]/.test(text)) this.unclear = true
    if (reads && pattern && !ifExists && namesSecret(text)) return true

    const files = [path, ...withGuessedStart(path)].flatMap((one) => this.filesOf(one, folders))
    const isTooWide = reads && pattern && this.matchesLeft < 0
    if (isTooWide) this.unclear = true
    // If the pattern has too many matches, check the whole folder before its first wildcard. Otherwise check the one
    // before "**", which in zsh matches all folders below.
    const wildcard = isTooWide ? text.search(/[*?[]/) : pattern ? text.indexOf('**') : -1
    const top = { ...path, text: `${text.slice(0, text.lastIndexOf('/', wildcard) + 1)}.` }
    if (
      wildcard >= 0 &&
      this.filesOf(top, folders).some((file) => reaches(file, { reads: false, descends: true }))
    ) {
      return true
    }

    // A search in "*.ts" prints only a little of each file, so it needs no consent although it may match a file with
    // keys.
    const isBroadSearch = skims && pattern && /(?:^|\/)\*(?:\.[\w.]+)?$/.test(text)
    // Paths of processes count as existing: the agent may see other processes than the engine.
    const exists = (file: string) => !ifExists || file.startsWith('/proc/') || existsSync(file)
    // A path in "/proc" whose rest is unknown may lead to "environ", which contains a process's secrets.
    const ofProcess = reads && path.unknown && text.startsWith('/proc/')
    return files.some(
      (file) =>
        exists(file) && reaches(file, { reads: reads && !isBroadSearch, descends: descends || ofProcess }),
    )
  }

  /** The absolute paths that a word may mean. They keep "..", since symbolic links decide where it leads. */
  private filesOf(
    { text, pattern, unknown }: GuessedWord,
    folders: readonly string[],
    matters = hasSecretName,
    isPlaced = false,
  ): string[] {
    if (text === '' || this.pathsLeft < 0) return []
    const { home, platform } = this.secrets.paths
    // The bash of Git for Windows writes "C:/" as "/c/".
    const path = (platform === 'win32' ? text.replace(/^\/([a-z])(?=\/|$)/i, '$1:') : text)
      .replace(/^~\+(?=\/|$)/, '.')
      .replace(/^~[\w.-]*(?=\/|$)/, () => home)
      // In "/proc/$PID/environ" the process id is unknown, and so missing in the text.
      .replace(/^\/proc\/(?=\/|$)/, unknown ? '/proc/0' : '$&')
    // No system opens such a long path. As a pattern it could still match a shorter one.
    if (path.length > LONGEST_PATH) {
      this.unclear ||= pattern
      return []
    }
    const files = /^(?:\/|[a-z]:[/\\])/i.test(path)
      ? [path]
      : folders.flatMap((folder) => (isPlaced ? `${folder}/${path}` : this.possiblePaths(folder, path)))
    this.pathsLeft -= files.length * (1 + path.split('/').length / 10) // long paths take longer to check
    if (this.pathsLeft < 0) return []
    if (!pattern) return files
    return files
      .map((file) => file.replace(ANY_PROCESS, '/proc/self'))
      .flatMap((file) => [file, ...matchFiles(file, matters, (steps) => this.spend(steps))])
  }

  private spend(matches: number): boolean {
    this.matchesLeft -= matches
    return this.matchesLeft >= 0
  }

  /**
   * Every file that a relative path may mean: an earlier "cd" may have left the shell in a subfolder, where ".." leads
   * elsewhere.
   */
  private possiblePaths(folder: string, path: string): string[] {
    const files = [`${folder}/${path}`]
    if (!path.includes('..') || !this.secrets.paths.contains(this.cwd, folder)) return files
    for (let rest = posix.normalize(path); /^\.\.(?:\/|$)/.test(rest); ) {
      rest = rest.slice(3)
      files.push(`${folder}/${rest}`)
    }
    return files
  }

  /** The folders to which a word may lead a command, the likeliest first. */
  private foldersNamed(word: GuessedWord, folders: readonly string[]): string[] {
    const named = this.filesOf(word, folders).flatMap((path) => this.secrets.paths.resolveAll(this.cwd, path))
    return [...new Set(named)].filter((folder, index) => index === 0 || existsSync(folder))
  }

  /**
   * Finds the folders in which each command may run. A "cd" may fail or be skipped, so only the commands joined to it
   * by "&&" are sure to run in its folder.
   */
  private locateCommands(commands: readonly GuessedCommand[], start: string): [GuessedCommand, string[]][] {
    const visited = this.visited.add(this.cwd).add(start)
    let current = [...visited]
    return commands.map((command) => {
      if (command.operatorBefore !== '&&' && command.operatorBefore !== '|') current = [...visited]
      const folders = current
      const [program, ...args] = unwrap(command.args)
      if (!program || !ENTERS_FOLDER.test(program.text)) return [command, folders]

      const [target = HOME, ...more] = args.filter(({ text }) => !FOLDER_OPTION.test(text))
      const next = this.foldersNamed(target, folders)
      const isClear =
        next.length > 0 && more.length === 0 && !target.unknown && !/^(?:[-+]|~[^/])/.test(target.text)
      if (!isClear || this.matchesLeft < 0 || visited.size + next.length > MOST_FOLDERS) this.unclear = true
      for (const folder of next) if (visited.size < MOST_FOLDERS) visited.add(folder)
      current =
        isClear && !command.operatorBefore.startsWith('|') ? next.slice(0, MOST_FOLDERS) : [...visited]
      return [command, folders]
    })
  }
}
