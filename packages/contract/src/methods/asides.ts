import type { SideItem } from '../sessions/conversation'

/** What is asked about a conversation without a word in it. */
export interface AsideMethods {
  /** Has the conversation's brief written; it arrives with the view. */
  'session.brief': (p: { key: string }) => { ok: true }
  /** `ready`: there is something to ask about. */
  'session.sides': (p: { key: string }) => { items: SideItem[]; ready: boolean }
  'session.side': (p: { key: string; question: string }) => { item: SideItem }
}
