import { PageStore } from '../kit'
import { keptState } from '../unsaved'
import type { FormValues } from './automation-form'

interface Begun {
  sentence: string
  /** The AI reads the sentence. */
  drafting: boolean
  /** Why the AI could not read it. */
  failure?: string
  drafted?: FormValues
  /** Automations that the person has begun to change, the latest last. */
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
 * What the person has begun. It outlives the screen, which they may leave while the AI reads their sentence, and the
 * window.
 */
export const begunAutomation = new BegunAutomation({
  drafting: false,
  ...kept.get(),
  edited: [kept.get().edited ?? []].flat(), // it used to be a single one
})
