import { PageStore } from '../kit'
import type { FormValues } from './automation-form'

interface Begun {
  sentence: string
  /** The AI reads the sentence. */
  drafting: boolean
  /** Why the AI could not read it. */
  failure?: string
  drafted?: FormValues
  /** An automation that the person has begun to change. */
  edited?: FormValues
}

class BegunAutomation extends PageStore<Begun> {
  change = (changes: Partial<Begun>): void => this.set(changes)
}

/** What the person has begun. It outlives the screen, which they may leave while the AI reads their sentence. */
export const begunAutomation = new BegunAutomation({ sentence: '', drafting: false })
