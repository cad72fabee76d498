import { readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'

/** One can be a busy machine. */
const ENOUGH = 2

/**
 * Counts the starts in a row at which the installed app showed no page, so that the person does not wait for it at
 * every start. Another version of the browser gets a new chance.
 */
export class MissedStarts {
  private constructor(
    private readonly file: string,
    private readonly version: string,
    private readonly count: number,
  ) {}

  static async read(profile: string, browserVersion: string): Promise<MissedStarts> {
    const file = path.join(profile, 'pelmoria-missed-starts')
    const [version, count] = (await readFile(file, 'utf8').catch(() => '')).split('\n') // none so far
    return new MissedStarts(file, browserVersion, (version === browserVersion && Number(count)) || 0)
  }

  get tooMany(): boolean {
    return this.count >= ENOUGH
  }

  async note(missed: boolean): Promise<void> {
    const written = missed
      ? writeFile(this.file, `${this.version}\n${this.count + 1}`)
      : rm(this.file, { force: true })
    await written.catch(() => {}) // then the next start tries again
  }
}
