import { readlinkSync, realpathSync } from 'node:fs'
import { posix, win32 } from 'node:path'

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

  /** Both names of what a path written in a folder leads to: as written, and without links. */
  seen(folder: string, path: string): string[] {
    const resolved = this.resolve(folder, path)
    return [...new Set([resolved, this.real(resolved)])]
  }

  /** Whether the path is the folder or lies in it, by its letters alone. */
  contains(folder: string, path: string): boolean {
    const way = this.rules.relative(folder, path)
    return way !== '..' && !way.startsWith(`..${this.rules.sep}`) && !this.rules.isAbsolute(way)
  }

  /** Whether a path written in the folder stays in it, also through links. */
  inside(folder: string, path: string): boolean {
    const resolved = this.rules.resolve(folder, path)
    return this.contains(folder, resolved) && this.contains(this.real(folder), this.real(resolved))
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
