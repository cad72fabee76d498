import { fields, text } from '@pelmoria/contract'

const MAX_TITLES = 2000

/** Titles of mails and files that agents found recently, so that a card can show them for a call with only an id. */
export class FoundItems {
  private readonly titles = new Map<string, string>()

  /** Stores the title of a search result from Gmail or Drive. */
  remember(hit: object): void {
    const { id, subject, name, from } = fields(hit)
    if (typeof id !== 'string') return
    this.titles.set(id, [text(subject) ?? text(name), text(from)].filter(Boolean).join(' · '))
    const [oldest] = this.titles.keys()
    if (this.titles.size > MAX_TITLES && oldest !== undefined) this.titles.delete(oldest)
  }

  titleOf(id: unknown): string {
    return (typeof id === 'string' && this.titles.get(id)) || ''
  }
}
