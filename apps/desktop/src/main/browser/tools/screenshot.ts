/*
 * Pictures the AI's tab, but only after scripts in the page and its frames have found no filled
 * secret and no text that looks like a key. Text can be masked afterwards and a picture cannot, so
 * a reading that fails, takes too long or gives no string ends in a refusal.
 */
import { bounded } from '@pelmoria/engine'
import {
  AI_CURSOR_HIDE_JS,
  CODE_SHOWN_ISO_JS,
  FRAME_KEY_TEXT_JS,
  KEY_TEXT_JS,
  SECRET_SHOWN_ISO_JS,
  VAULT_WORLD,
} from '../page-scripts'
import { hasKeyLike } from '../page-scripts/key-words'
import { type AiTab, Refused, SCRIPT_MS } from './ai-tab'
import { FILL_COPY, SHOT_COPY, SHOT_EMPTY } from './texts'

const HIDE_MAX_MS = 300

export const screenshot = async (tab: AiTab) => {
  await tab.untilDialogAnswered()
  // Capture the page that was tested: a new window may have become the AI's tab meanwhile.
  const { page } = tab
  if (await tab.testForSecret(SECRET_SHOWN_ISO_JS)) throw new Refused(FILL_COPY.shown)
  if (await tab.testForSecret(CODE_SHOWN_ISO_JS)) throw new Refused(FILL_COPY.code)
  if (page.url()) {
    await tab.attempt(AI_CURSOR_HIDE_JS, HIDE_MAX_MS)
    const world = VAULT_WORLD
    await refuseIfSecret(tab, page.run(KEY_TEXT_JS, { world }))
    // Frames are read one by one, and the first refusal ends the loop before the capture.
    for (const frame of await answerOrRefuse(page.frames()))
      await refuseIfSecret(tab, frame.run(FRAME_KEY_TEXT_JS, { world }))
  }
  const picture = await page.capture()
  if (!picture?.length) throw new Refused(SHOT_EMPTY)
  return { content: [{ type: 'image' as const, data: picture.toString('base64'), mimeType: 'image/png' }] }
}

/**
 * A timeout and a failed script give the same refusal, so the page's own error text does not reach
 * the agent from here.
 */
const answerOrRefuse = <T>(promise: Promise<T>): Promise<T> =>
  bounded(promise, { ms: SCRIPT_MS }).catch(() => Promise.reject(new Refused(SHOT_COPY.unknown)))

const refuseIfSecret = async (tab: AiTab, reading: Promise<unknown>): Promise<void> => {
  const text = await answerOrRefuse(reading)
  // Must come before the two searches: a missing answer would otherwise look like a page without
  // secrets.
  if (typeof text !== 'string') throw new Refused(SHOT_COPY.unknown)
  if (tab.holdsFilledSecret(text)) throw new Refused(FILL_COPY.shown)
  if (hasKeyLike(text)) throw new Refused(SHOT_COPY.keys)
}
