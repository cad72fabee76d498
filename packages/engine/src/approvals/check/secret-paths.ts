import { mailAttachments } from './mail-attachments'
import type { PcPaths } from './pc-paths'
import { textField } from './tool-input'
import { GOOGLE_UPLOAD, READ_TOOLS } from './tool-names'

/** Files that usually hold a key or a password, by their name. */
const SECRET_FILE =
  /(?:^|[/\\])(?:\.env[^/\\]*|\.npmrc|\.netrc|\.pypirc|id_[a-z0-9]+|[^/\\]*(?:\.(?:pem|key|p12|pfx|keystore|jks)|(?:credential|secret)[^/\\]*))$/i

/** Folders of keys and of the system; an agent that writes there could take over the PC. */
const SENSITIVE_PATH =
  /[/\\](?:\.ssh|\.aws|\.gnupg|\.kube|\.docker|\.config[/\\]gh)(?:[/\\]|$)|^(?:\/private)?\/etc\/|^\/(?:System|usr|bin|sbin|Library)\/|^[a-z]:\\Windows\\/i

/** Knows the files that agents may not read, send or write unasked. */
export class SecretPaths {
  private readonly vaultHomes: string[] = []

  constructor(
    readonly paths: PcPaths,
    private readonly env: NodeJS.ProcessEnv,
  ) {}

  /** Keeps agents out of a vault's folder. */
  addVaultHome(folder: string): void {
    this.vaultHomes.push(folder)
  }

  /** The folders with the application's own keys. */
  keyHomes(): string[] {
    const { paths, env } = this
    return [
      env.PELMORIA_NETWORK_HOME?.trim() || paths.inHome('.pelmoria', 'network'),
      env.PELMORIA_AGENT_HOME?.trim() || paths.inHome('.pelmoria', 'agent'),
      ...this.serviceHome(),
      paths.inHome('.pelmoria', 'keys'),
      paths.inHome('.pelmoria', 'store-browser'),
      ...this.vaultHomes,
    ]
  }

  private serviceHome(): string[] {
    const { paths, env } = this
    if (paths.platform === 'darwin') return ['/Library/Application Support/pelmoria/agent']
    return paths.platform === 'win32' && env.ProgramData ? [`${env.ProgramData}\\pelmoria\\agent`] : []
  }

  private keyHomesSeen(): string[] {
    return this.keyHomes().flatMap((home) => this.paths.seen(this.paths.home, home))
  }

  secretPath(path: string): boolean {
    return SECRET_FILE.test(path) || this.keyHomesSeen().some((home) => this.paths.contains(home, path))
  }

  /** Where a reading tool looks; empty when it names no file. */
  readRoot(tool: string, input: unknown, cwd: string): string {
    if (tool === 'Read') return textField(input, 'file_path')
    const path = textField(input, 'path') || cwd
    // A pattern may lead elsewhere by the folders in front of its first wildcard.
    const [, folders] = (tool === 'Glob' && /^([^*?[{]*[/\\])/.exec(textField(input, 'pattern'))) || []
    return folders ? this.paths.resolve(this.paths.resolve(cwd, path), folders) : path
  }

  /** Whether a reading tool would see a key, or search a folder that holds the application's keys. */
  readsSecret(tool: string, input: unknown, cwd: string): boolean {
    if (!READ_TOOLS.includes(tool)) return false
    const root = this.readRoot(tool, input, cwd)
    if (root === '') return false

    const homes = this.keyHomesSeen()
    const { paths } = this
    return (
      (tool === 'Grep' && namesSecret(textField(input, 'glob'))) ||
      paths
        .seen(cwd, root)
        .some(
          (path) =>
            homes.some(
              (home) => paths.contains(home, path) || (tool !== 'Read' && paths.contains(path, home)),
            ) ||
            (tool !== 'Glob' && SECRET_FILE.test(path)),
        )
    )
  }

  /** Whether a file that would leave the PC with the call is a key. */
  attachesSecret(tool: string, input: unknown, cwd: string): boolean {
    const paths = tool === GOOGLE_UPLOAD ? [textField(input, 'path')] : mailAttachments(tool, input)
    return paths.flatMap((path) => this.paths.seen(cwd, path)).some((path) => this.secretPath(path))
  }

  /** Whether writing the file would change keys or the system. */
  isSensitive(cwd: string, path: string): boolean {
    const homes = this.keyHomesSeen()
    return this.paths
      .seen(cwd, path)
      .some((seen) => SENSITIVE_PATH.test(seen) || homes.some((home) => this.paths.contains(home, seen)))
  }
}

/** A file pattern that finds keys, also as one of the choices in "*.{crt,key}". */
const namesSecret = (glob: string): boolean => {
  const [, before = '', choices = glob, after = ''] = /^(.*)\{([^{}]*)\}([^{}]*)$/s.exec(glob) ?? []
  return choices
    .split(',')
    .some((choice) => SECRET_FILE.test((before + choice + after).replace(/[*?[\]{}]/g, 'x')))
}
