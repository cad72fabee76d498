import { fields, originOf, text as textOf } from '@pelmoria/contract'
import { bounded } from '@pelmoria/engine'
import type { PageHandle } from '../../platform'
import {
  type PageReading,
  REMOVE_REFS_JS,
  SECRET_SHOWN_ISO_JS,
  SNAPSHOT_JS,
  snapshotJs,
  VAULT_WORLD,
} from '../page-scripts'
import { cutText } from '../page-scripts/key-words'
import { type AiTab, type FrameRange, Refused, SCRIPT_MS } from './ai-tab'
import { FILL_COPY } from './texts'

const FRAME_MS = 3000
const MAX_TEXT = 12_000

/** One frame's share of a snapshot. */
interface FramePart {
  origin: string | null
  elements: string
  text: string
  note?: string
}

export const snapshot = async (tab: AiTab) => {
  await tab.untilDialogAnswered()
  if (await tab.testForSecret(SECRET_SHOWN_ISO_JS)) throw new Refused(FILL_COPY.shown)
  const { page } = tab
  const answer = await tab.run(SNAPSHOT_JS)
  if (fields(answer).shown) throw new Refused(FILL_COPY.shown)
  const top = readingOf(answer)
  const { parts, ranges } = await readFrames(page, top.count)
  tab.setFrameRefs(page, ranges)

  try {
    // Checked before hiding and cutting: both could leave a part of a password that this search no longer finds.
    const read = [top.title, top.url, ...[top, ...parts].flatMap(({ elements, text }) => [elements, text])]
    if (read.some((text) => tab.holdsFilledSecret(text))) throw new Refused(FILL_COPY.shown)
    return tab.say(formatSnapshot(tab, top, parts))
  } catch (error) {
    // The agent did not get this snapshot. Remove its refs, or the old ones that the agent still uses would name other
    // elements.
    tab.setFrameRefs(page, [])
    const documents = [page, ...ranges.map(({ frame }) => frame)]
    await Promise.allSettled(
      documents.map((one) => bounded(one.run(REMOVE_REFS_JS, { world: VAULT_WORLD }), { ms: FRAME_MS })),
    )
    throw error
  }
}

/** Validates the script's answer. `count` must be a number, since it is inserted into the script for the next frame. */
const readingOf = (answer: unknown): PageReading => {
  const { title, url, origin, elements, text, count } = fields(answer)
  return {
    title: textOf(title) ?? '',
    url: textOf(url) ?? '',
    origin: textOf(origin) ?? '',
    elements: textOf(elements) ?? '',
    text: textOf(text) ?? '',
    count: Number.isSafeInteger(count) ? Math.max(0, Number(count)) : 0,
  }
}

/** Reads the frames one after another, since each continues the element numbers of the one before. */
const readFrames = async (page: PageHandle, lastRef: number) => {
  const parts: FramePart[] = []
  const ranges: FrameRange[] = []
  const deadline = Date.now() + SCRIPT_MS
  let next = lastRef
  for (const frame of await bounded(page.frames(), { ms: SCRIPT_MS })) {
    const origin = originOf(frame.origin)
    const addUnread = (note: string) => parts.push({ origin, elements: '', text: '', note })
    const ms = Math.min(FRAME_MS, deadline - Date.now())
    if (ms <= 0) {
      addUnread('not read (out of time)')
      continue
    }
    const answer = await bounded(frame.run(snapshotJs(next, true), { world: VAULT_WORLD }), { ms }).catch(
      () => undefined,
    )
    if (!answer) addUnread('did not answer')
    if (!answer || fields(answer).skip) continue
    const read = readingOf(answer)
    if (read.count > next) {
      ranges.push({ from: next + 1, to: read.count, frame })
      next = read.count
    }
    parts.push({ origin, elements: read.elements, text: read.text })
  }
  return { parts, ranges }
}

const formatSnapshot = ({ keys, origin: topOrigin }: AiTab, top: PageReading, parts: FramePart[]): string => {
  const frameHeading = ({ origin, note }: FramePart) => {
    const remark = note ? `: ${note}` : origin === topOrigin ? '' : ' — another site: read only'
    return `[frame ${origin ?? '(no site)'}${remark}]`
  }
  // Null for a sandboxed page. The agent cannot refer to its hidden keys, since the approval card could not name their
  // site.
  const site = top.origin === topOrigin ? topOrigin : null
  const texts = [keys.hide(top.text, site)]
  const elements = [keys.hide(top.elements, site) || '(none)']
  for (const part of parts) {
    if (part.note || part.text) texts.push(`${frameHeading(part)}\n${keys.hide(part.text, part.origin)}`)
    if (part.elements) elements.push(`${frameHeading(part)}\n${keys.hide(part.elements, part.origin)}`)
  }
  const whole = texts.join('\n\n')
  const text = whole.length > MAX_TEXT ? `${cutText(whole, MAX_TEXT)}\n…(cut)` : whole
  return `${top.title} — ${top.url}\n\nElements:\n${elements.join('\n')}\n\nText:\n${text}`
}
