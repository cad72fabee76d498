import { fields } from '../common'
import { isSessionKey } from '../shell/panels'
import { CANVAS_DECK_NAME, MAX_BUILD_STEPS, MAX_SLIDES } from './deck'

/** The position of a presentation, as its windows send it to each other. */
export interface SlideGo {
  sessionKey: string
  deck: string
  /** Index among the shown slides. -1 asks the receiver to send its own position. */
  index: number
  /** The slide's file name. Its index may differ between the windows after an AI has changed the deck. */
  name?: string
  /** The build step within the slide. */
  step: number
  /** The presentation is over. */
  end?: true
}

const MAX_FILE_NAME = 200

const isIntegerBetween = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most

/** Validates a message before the shell passes it on to the other windows. Null when a required field is invalid. */
export const slideGoOf = (value: unknown): SlideGo | null => {
  const { sessionKey, deck, index, name, step, end } = fields(value)
  if (!isSessionKey(sessionKey) || typeof deck !== 'string' || !CANVAS_DECK_NAME.test(deck)) return null
  if (!isIntegerBetween(index, -1, MAX_SLIDES - 1) || !isIntegerBetween(step, 0, MAX_BUILD_STEPS)) return null
  const named = typeof name === 'string' && name.length <= MAX_FILE_NAME
  return { sessionKey, deck, index, step, ...(named && { name }), ...(end === true && { end }) }
}
