import { fields, text } from '@pelmoria/contract'

const MOST = 2000

/** The mails and files that agents have found of late, so that a card can name what a call gives only by its id. */
export class FoundItems {
  private readonly titles = new Map<string, string>()

  /** Takes a hit of a search in Gmail or Drive. */
  note(hit: object): void {
    const { id, subject, name, from } = fields(hit)
    if (typeof id !== 'string') return
    this.titles.set(id, [text(subject) ?? text(name), text(from)].filter(Boolean).join(' · '))
    const [oldest] = this.titles.keys()
    if (this.titles.size > MOST && oldest !== undefined) this.titles.delete(oldest)
  }

  titleOf(id: unknown): string {
    return (typeof id === 'string' && this.titles.get(id)) || ''
  }
}
