import { lstatSync, readlinkSync, realpathSync } from 'node:fs'
import { posix, win32 } from 'node:path'
import { composed, isWithin } from '../../core'
import { PROCESS_PATH } from '../secret-holders'

/** Resolves paths on this PC, with "~" and links, and tells which folder contains them. */
export class PcPaths {
  private readonly rules: typeof posix

  constructor(
    readonly home: string,
    readonly platform = process.platform,
  ) {
    this.rules = platform === 'win32' ? win32 : posix
  }

  /** The absolute path. A relative `path` starts at `folder`, and "~" is the home folder. */
  resolve(folder: string, path: string): string {
    const fromHome = /^~(?:[/\\](.*))?$/s.exec(path)
    return fromHome ? this.inHome(fromHome[1] ?? '') : this.rules.resolve(folder, path)
  }

  inHome(...parts: string[]): string {
    return this.rules.join(this.home, ...parts)
  }

  /**
   * Resolves links name by name, as the system does. Missing names stay as written, also behind a link, since writing
   * to a dangling link creates its target. Stops at a `PROCESS_PATH`.
   */
  real(path: string): string {
    const { rules } = this
    const pending: string[] = []
    const missing: string[] = []
    let folder = ''
    const pushNames = (unresolved: string) => {
      const { root } = rules.parse(unresolved)
      if (root) folder = root
      const names = unresolved.slice(root.length).split(rules === win32 ? /[/\\]/ : '/')
      for (const name of names.reverse()) if (name !== '' && name !== '.') pending.push(name)
    }
    pushNames(rules.isAbsolute(path) ? path : rules.resolve(path))

    let links = 0
    for (let name = pending.pop(); name !== undefined; name = pending.pop()) {
      if (name === '..') {
        if (missing.pop() === undefined) folder = rules.dirname(folder)
      } else {
        const next = rules.join(folder, ...missing, name)
        // The agent may see other processes than the engine, so the engine cannot resolve this path.
        if (PROCESS_PATH.test(next)) return next
        if (missing.length > 0) {
          missing.push(name)
          continue
        }
        const found = orNull(() => lstatSync(next, { throwIfNoEntry: false }))
        const target =
          found?.isSymbolicLink() && links++ < MOST_LINKS ? orNull(() => readlinkSync(next)) : null
        if (target !== null) pushNames(target)
        else if (found) folder = next
        else missing.push(name)
      }
    }
    // Windows and macOS ignore case, and Windows has short names. Only the system knows the real spelling.
    const spelled = this.platform === 'linux' ? null : orNull(() => realpathSync.native(folder))
    return rules.join(spelled ?? folder, missing.join(rules.sep))
  }

  /** All absolute paths that `path` may mean: as written, and with links resolved. */
  resolveAll(folder: string, path: string): string[] {
    const resolved = this.resolve(folder, path)
    return [...new Set([resolved, ...this.realPaths(folder, path)])]
  }

  /**
   * The real paths that a program may reach. Some programs resolve "link/../x" by the text alone, to a file beside the
   * link. Others follow the link first.
   */
  private realPaths(folder: string, path: string): string[] {
    const resolved = this.resolve(folder, path)
    if (!/(?:^|[/\\])\.\.(?:[/\\]|$)/.test(path)) return [this.real(resolved)]
    const followed = /^~(?=[/\\])/.test(path) ? this.home + path.slice(1) : path
    const whole = this.rules.isAbsolute(followed) ? followed : folder + this.rules.sep + followed
    return [this.real(resolved), this.real(whole)]
  }

  /** Whether the path is the folder or lies in it. Compares the text only and follows no links. */
  contains(folder: string, path: string): boolean {
    return isWithin(composed(folder, this.platform), composed(path, this.platform), this.rules)
  }

  /** Whether a path relative to the folder stays inside it, even when links are followed. */
  inside(folder: string, path: string): boolean {
    const home = this.real(folder)
    return (
      this.contains(folder, this.resolve(folder, path)) &&
      this.realPaths(folder, path).every((real) => this.contains(home, real))
    )
  }
}

const MOST_LINKS = 40

/** Returns null if reading the path throws, because it is missing or unreadable. */
export const orNull = <Answer>(ask: () => Answer): Answer | null => {
  try {
    return ask()
  } catch {
    return null
  }
}
