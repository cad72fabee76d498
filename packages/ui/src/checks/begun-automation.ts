import { PageStore } from '../kit'
import { keptWork } from '../unsaved'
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

const PLACE = '0:automations:begun'

class BegunAutomation extends PageStore<Begun> {
  change = (changes: Partial<Begun>): void => {
    this.set(changes)
    const { sentence, drafted, edited } = this.state
    keptWork.put(PLACE, sentence || drafted || edited.length > 0 ? { sentence, drafted, edited } : undefined)
  }
}

const kept = keptWork.get<Partial<Begun>>(PLACE)

/**
 * What the person has begun. It outlives the screen, which they may leave while the AI reads their sentence, and the
 * window.
 */
export const begunAutomation = new BegunAutomation({
  sentence: '',
  drafting: false,
  ...kept,
  edited: [kept?.edited ?? []].flat(), // it used to be a single one
})
