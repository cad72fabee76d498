import { readlinkSync, realpathSync } from 'node:fs'
import { posix, win32 } from 'node:path'
import { isWithin } from '../../core'

/** What paths mean on this PC: where they lead through "~" and links, and which folder holds them. */
export class PcPaths {
  private readonly rules: typeof posix

  constructor(
    readonly home: string,
    readonly platform = process.platform,
  ) {
    this.rules = platform === 'win32' ? win32 : posix
  }

  /** The absolute path that a path written in a folder means. */
  resolve(folder: string, path: string): string {
    const fromHome = /^~(?:[/\\](.*))?$/s.exec(path)
    return fromHome ? this.inHome(fromHome[1] ?? '') : this.rules.resolve(folder, path)
  }

  inHome(...parts: string[]): string {
    return this.rules.join(this.home, ...parts)
  }

  /** The path without links. What does not exist yet stands as written below its nearest folder that does. */
  real(path: string, links = 0): string {
    const real = orNull(() => realpathSync.native(path))
    if (real !== null) return real

    // A link to a file that does not exist yet: writing to it makes that file.
    const target = orNull(() => readlinkSync(path))
    const parent = this.rules.dirname(path)
    if (target !== null && links < MOST_LINKS) return this.real(this.rules.resolve(parent, target), links + 1)
    return parent === path ? path : this.rules.join(this.real(parent, links), this.rules.basename(path))
  }

  /** Every name of what a path written in a folder may lead to: as written, and without links. */
  seen(folder: string, path: string): string[] {
    const resolved = this.resolve(folder, path)
    return [...new Set([resolved, ...this.realOnes(folder, path)])]
  }

  /** "link/../x" lies beside the link for programs that resolve paths by their letters, else beside its target. */
  private realOnes(folder: string, path: string): string[] {
    const resolved = this.resolve(folder, path)
    if (!/(?:^|[/\\])\.\.(?:[/\\]|$)/.test(path)) return [this.real(resolved)]
    const followed = /^~(?=[/\\])/.test(path) ? this.home + path.slice(1) : path
    const whole = this.rules.isAbsolute(followed) ? followed : folder + this.rules.sep + followed
    return [this.real(resolved), this.real(whole)]
  }

  /** Whether the path is the folder or lies in it, by its letters alone. */
  contains(folder: string, path: string): boolean {
    return isWithin(folder, path, this.rules)
  }

  /** Whether a path written in the folder stays in it, also through links. */
  inside(folder: string, path: string): boolean {
    const home = this.real(folder)
    return (
      this.contains(folder, this.resolve(folder, path)) &&
      this.realOnes(folder, path).every((real) => this.contains(home, real))
    )
  }
}

const MOST_LINKS = 40

/** A path that is missing or cannot be read has no answer. */
const orNull = <Answer>(ask: () => Answer): Answer | null => {
  try {
    return ask()
  } catch {
    return null
  }
}
