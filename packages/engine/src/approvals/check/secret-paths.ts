import { ABOVE_PROCESS_PATH, PROCESS_PATH, secretFolders } from '../secret-holders'
import { writesKeyMention } from './note-mentions'
import type { PcPaths } from './pc-paths'
import { textField } from './tool-input'
import { READ_TOOLS, WRITE_TOOLS } from './tool-names'

/** Names of files that usually contain a key or a password. */
const SECRET_FILE =
  /^(?:\.env|(?:\.npmrc|\.netrc|\.pypirc|id_[a-z0-9]+)$)|\.(?:pem|key|p12|pfx|keystore|jks)$|credential|secret/i

export const hasSecretName = (path: string): boolean =>
  SECRET_FILE.test(path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1))

/** Folders with keys or system files. An agent that writes there could take over the PC. */
const SENSITIVE_PATH =
  /[/\\](?:\.ssh|\.aws|\.gnupg|\.kube|\.docker|\.config[/\\]gh)(?:[/\\]|$)|^(?:\/private)?\/etc\/|^\/(?:System|usr|bin|sbin|Library)\/|^[a-z]:\\Windows\\/i

const MOST_PATHS = 100
const WHOLE_PATH = /^(?:file:\/\/)?((?:~?\/|[a-z]:[/\\]).{1,4096})$/i

/** All texts in a tool's input that are an absolute path and nothing else. */
const pathsIn = (input: unknown): string[] => {
  const paths: string[] = []
  JSON.stringify(input, (_, value: unknown) => {
    const [, path] = (typeof value === 'string' && WHOLE_PATH.exec(value)) || []
    if (path && paths.length < MOST_PATHS) paths.push(path)
    return value
  })
  return paths
}

export type SecretTest = (path: string, use: { reads: boolean; descends: boolean }) => boolean

/** Knows the files that agents may not read, send or write without asking. */
export class SecretPaths {
  private readonly vaultHomes: string[] = []

  constructor(
    readonly paths: PcPaths,
    private readonly env: NodeJS.ProcessEnv,
    /** Whether a secret was just copied from the vault. */
    readonly onClipboard: () => boolean = () => false,
  ) {}

  /** Adds a vault's folder, or a file with keys, to the secret paths. */
  addVaultHome(folder: string): void {
    this.vaultHomes.push(folder)
  }

  /** The folders that contain secrets, as written and with links resolved. */
  private allSecretFolders(): string[] {
    const { paths, env } = this
    const { platform } = paths
    const folders = secretFolders({ platform, env, inHome: (...parts) => paths.inHome(...parts) })
    return [...folders, ...this.vaultHomes].flatMap((home) => paths.resolveAll(paths.home, home))
  }

  /** Whether the path leads to a secret. */
  secretPath(path: string): boolean {
    return (
      hasSecretName(path) ||
      PROCESS_PATH.test(path) ||
      this.allSecretFolders().some((home) => this.paths.contains(home, path))
    )
  }

  /** The file or folder that a reading tool reads; empty if it names no file. */
  readRoot(tool: string, input: unknown, cwd: string): string {
    if (tool === 'Read') return textField(input, 'file_path')
    const path = textField(input, 'path') || cwd
    // The folders before a pattern's first wildcard may lead out of the searched folder.
    const [, folders] = (tool === 'Glob' && /^([^*?[{]*[/\\])/.exec(textField(input, 'pattern'))) || []
    return folders ? this.paths.resolve(this.paths.resolve(cwd, path), folders) : path
  }

  /**
   * Whether a tool would read a key, search a folder with secrets, or write an "@path" mention of a key file, which
   * agent programs then read by themselves.
   */
  readsSecret(tool: string, input: unknown, cwd: string): boolean {
    if (WRITE_TOOLS.includes(tool)) {
      const reaches = this.secretTest(cwd)
      return writesKeyMention(input, cwd, this.paths, (file) =>
        reaches(file, { reads: true, descends: false }),
      )
    }
    // An MCP server that the person has added may read any file whose path it gets.
    if (tool.startsWith('mcp__')) {
      const reaches = this.secretTest(cwd)
      return pathsIn(input).some((path) => reaches(path, { reads: false, descends: false }))
    }
    if (!READ_TOOLS.includes(tool)) return false
    const root = this.readRoot(tool, input, cwd)
    if (root === '') return false

    if (tool === 'Grep' && namesSecret(textField(input, 'glob'))) return true
    return this.secretTest(cwd)(root, { reads: tool !== 'Glob', descends: tool !== 'Read' })
  }

  /** Returns a test whether a call reaches a secret: by reading the path, or by reading everything below it. */
  secretTest(cwd: string): SecretTest {
    const { paths } = this
    let folders: string[] | undefined
    return (written, { reads, descends }) =>
      paths.resolveAll(cwd, written).some((path) => {
        if (PROCESS_PATH.test(path) || (descends && ABOVE_PROCESS_PATH.test(path))) return true
        if (reads && hasSecretName(path)) return true
        folders ??= this.allSecretFolders()
        return folders.some(
          (folder) => paths.contains(folder, path) || (descends && paths.contains(path, folder)),
        )
      })
  }

  /** The value of a variable in an agent's shell, as far as the engine knows it. */
  variable(name: string): string | undefined {
    if (/^(?:HOME|USERPROFILE)$/i.test(name)) return this.paths.home
    return Object.hasOwn(this.env, name) ? this.env[name] : undefined
  }

  /** Whether the call would send a file that may contain secrets. */
  attachesSecret(files: unknown, cwd: string): boolean {
    const paths = Array.isArray(files) ? files.filter((file) => typeof file === 'string') : []
    return paths.flatMap((path) => this.paths.resolveAll(cwd, path)).some((path) => this.secretPath(path))
  }

  /** Whether the file is one of Claude's own plans or memories. */
  isAgentNote(cwd: string, path: string): boolean {
    return this.inClaudeFolder(cwd, path, 'plans') || this.isAgentMemory(cwd, path)
  }

  /** Whether the file is one of Claude's memories, which it reads again in later conversations. */
  isAgentMemory(cwd: string, path: string): boolean {
    return (
      this.inClaudeFolder(cwd, path, 'projects') && /[/\\]memory[/\\]/.test(this.paths.resolve(cwd, path))
    )
  }

  private inClaudeFolder(cwd: string, path: string, name: string): boolean {
    const { paths, env } = this
    const folder = env.CLAUDE_CONFIG_DIR?.trim() || paths.inHome('.claude')
    return paths.inside(`${folder}/${name}`, paths.resolve(cwd, path))
  }

  /** Whether writing the file would change keys or the system. */
  isSensitive(cwd: string, path: string): boolean {
    const folders = this.allSecretFolders()
    return this.paths
      .resolveAll(cwd, path)
      .some(
        (seen) =>
          SENSITIVE_PATH.test(seen) ||
          PROCESS_PATH.test(seen) ||
          folders.some((folder) => this.paths.contains(folder, seen)),
      )
  }
}

/** Whether a file pattern names keys, also as one of the choices in "*.{crt,key}". */
export const namesSecret = (glob: string): boolean => {
  const [, before = '', choices = glob, after = ''] = /^(.*)\{([^{}]*)\}([^{}]*)$/s.exec(glob) ?? []
  return choices
    .split(',')
    .some((choice) => hasSecretName((before + choice + after).replace(/[*?[\]{}]/g, 'x')))
}
