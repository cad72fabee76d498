import { PageStore } from '../kit'
import { keptState } from '../unsaved'
import type { FormValues } from './automation-form'

interface Begun {
  sentence: string
  /** The AI is reading the sentence. */
  drafting: boolean
  /** Why the AI could not read the sentence. */
  failure?: string
  drafted?: FormValues
  /** Automations with unsaved changes, the latest last. */
  edited: FormValues[]
}

type Kept = Pick<Begun, 'sentence' | 'drafted' | 'edited'>

const kept = keptState<Kept>('0:automations:begun', { sentence: '', edited: [] })

class BegunAutomation extends PageStore<Begun> {
  change = (changes: Partial<Begun>): void => {
    this.set(changes)
    const { sentence, drafted, edited } = this.state
    kept.set({ sentence, drafted, edited })
  }
}

/**
 * The unsaved sentence, draft and changes. They outlive the screen and the window, since the person may leave while the
 * AI reads their sentence.
 */
export const begunAutomation = new BegunAutomation({
  drafting: false,
  ...kept.get(),
  edited: [kept.get().edited ?? []].flat(), // older versions stored a single automation
})
