/*
 * Turns the parameters of cards and shots into the lines of a prompt. `shotText` puts the card
 * texts after its opening sentence, then the camera, the action and any dialogue. Blank lines are
 * dropped at the end, so optional parameters that were left out leave no gap.
 */
import type { Fields } from '@pelmoria/contract'
import { isNum, str } from '../params'
import { ANGLES, LIGHTS, lensWords, MOVES, ROLE_WORD, SHOT_SIZES, wordsOf } from './vocabulary'

export const cardText = ({ role, name, description }: Fields): string => {
  const look = str(description).trim()
  return role === 'style'
    ? `${ROLE_WORD.style}: ${look}`
    : `${wordsOf(ROLE_WORD, role) ?? 'Card'} — ${str(name).trim()}: ${look}`
}

export const cameraText = ({ size, angle, lens, move, camera, light }: Fields): string => {
  // Missing parameters give undefined, false or an empty string here, and `filter(Boolean)`
  // removes them all, so `{ light: 'day' }` yields just the lighting sentence.
  const pieces = [
    wordsOf(SHOT_SIZES, size),
    wordsOf(ANGLES, angle),
    isNum(lens) && lensWords(lens),
    wordsOf(MOVES, move),
    str(camera).trim(),
  ].filter(Boolean)
  const lighting = wordsOf(LIGHTS, light)
  return [pieces.length > 0 && `Camera: ${pieces.join(', ')}.`, lighting && `Lighting: ${lighting}.`]
    .filter(Boolean)
    .join(' ')
}

/** Describes a shot for the models that make its keyframe and its clip. */
export const shotText = (shot: Fields, cardTexts: readonly string[]): string => {
  const dialogue = str(shot.dialogue).trim()
  return [
    `One shot of a film, about ${shot.duration} seconds.`,
    ...cardTexts,
    cameraText(shot),
    `Action: ${str(shot.action).trim()}`,
    dialogue && `Dialogue: "${dialogue}"`,
  ]
    .filter((line) => line.trim() !== '')
    .join('\n')
}
