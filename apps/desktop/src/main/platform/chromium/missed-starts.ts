import { readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'

/**
 * After this many starts in a row without a page, the browser's installed app is not tried again. A single failure can
 * be due to a busy PC.
 */
const MAX_MISSED = 2

/**
 * Counts the starts in a row at which the installed app showed no page, so that later starts do not wait for it.
 * Another version of the browser starts from zero.
 */
export class MissedStarts {
  private constructor(
    private readonly file: string,
    private readonly version: string,
    private readonly count: number,
  ) {}

  static async read(profile: string, browserVersion: string): Promise<MissedStarts> {
    const file = path.join(profile, 'pelmoria-missed-starts')
    // no file before the first failure
    const [version, count] = (await readFile(file, 'utf8').catch(() => '')).split('\n')
    return new MissedStarts(file, browserVersion, (version === browserVersion && Number(count)) || 0)
  }

  get tooMany(): boolean {
    return this.count >= MAX_MISSED
  }

  async record(missed: boolean): Promise<void> {
    const written = missed
      ? writeFile(this.file, `${this.version}\n${this.count + 1}`)
      : rm(this.file, { force: true })
    await written.catch(() => {}) // then the next start tries the installed app again
  }
}
