import { setTimeout as pause } from 'node:timers/promises'
import { fields, type PickedElement } from '@pelmoria/contract'
import { type PageHandle, type Rect, readRect } from '../platform'
import { CODE_SHOWN_ISO_JS, SECRET_SHOWN_ISO_JS, VAULT_WORLD } from './page-scripts'
import { CANCEL_JS, HTML_MAX, PICK_JS } from './page-scripts/pick'
import type { FilledSecrets } from './tools/filled-secrets'

const IMAGE_SIDE_MAX = 1568
const IMAGE_MAX_BASE64 = 3_500_000
/** The time the page needs to redraw without the picker's frame. */
const REDRAW_MS = 60

type Description = Omit<PickedElement, 'image'> & { rect: Rect | null }

/** Validates and shortens the page's description of an element, whose texts may be of any length. */
export const readPick = (value: unknown): Description | null => {
  const answer = fields(value)
  const text = (name: string, max: number) =>
    typeof answer[name] === 'string' ? answer[name].slice(0, max) : ''
  const [url, tag] = [text('url', 2000), text('tag', 40)]
  if (!url || !tag) return null
  return {
    url,
    title: text('title', 300),
    tag,
    selector: text('selector', 1000),
    text: text('text', 300),
    html: text('html', HTML_MAX + 1),
    rect: readRect(answer.rect) ?? null,
  }
}

/** A screenshot of the element; null if the page shows a value from the vault, or if the picture is too large. */
const captureElement = async (page: PageHandle, rect: Rect): Promise<PickedElement['image']> => {
  await pause(REDRAW_MS)
  if (await page.run(`${SECRET_SHOWN_ISO_JS} || ${CODE_SHOWN_ISO_JS}`, { world: VAULT_WORLD })) return null
  const clip = {
    x: Math.floor(rect.x),
    y: Math.floor(rect.y),
    width: Math.max(1, Math.ceil(rect.width)),
    height: Math.max(1, Math.ceil(rect.height)),
  }
  const data = (await page.capture({ clip, longestSide: IMAGE_SIDE_MAX }))?.toString('base64')
  return data && data.length <= IMAGE_MAX_BASE64 ? { mediaType: 'image/png', data } : null
}

/**
 * Resolves with the element that the person clicks. It has no picture while the page shows a value that the vault
 * filled in.
 */
const pickElement = async (page: PageHandle): Promise<PickedElement | null> => {
  // The script fails if the page is closed or replaced. That counts as cancelled.
  const picked = readPick(await page.run(PICK_JS, { world: VAULT_WORLD, gesture: true }).catch(() => null))
  if (!picked) return null
  const { rect, ...description } = picked
  return { ...description, image: rect && (await captureElement(page, rect).catch(() => null)) }
}

const ENTITIES: Record<string, string> = { '&amp;': '&', '&quot;': '"', '&lt;': '<', '&gt;': '>' }
const unescapeHtml = (html: string) => html.replace(/&\w+;/g, (entity) => ENTITIES[entity] ?? entity)

/**
 * Removes each text that contains a filled-in password, and then the picture too: a site may repeat a password outside
 * its field.
 */
const withoutSecrets = (element: PickedElement, holdsSecret: (text: string) => boolean): PickedElement => {
  const clean = { ...element }
  for (const name of ['url', 'title', 'selector', 'text', 'html'] as const) {
    if (!holdsSecret(element[name]) && !holdsSecret(unescapeHtml(element[name]))) continue
    clean[name] = name === 'url' ? element.url.split('/', 3).join('/') : ''
    clean.image = null
  }
  return clean
}

/** The running pick of each conversation, with its page: by the time it is cancelled another tab may be in front. */
export class ElementPicks {
  private readonly running = new Map<string, { page: PageHandle }>()

  constructor(private readonly filled: Pick<FilledSecrets, 'holdsFilledSecret'>) {}

  async pick(key: string, page: PageHandle): Promise<PickedElement | null> {
    this.cancel(key)
    const run = { page }
    this.running.set(key, run)
    const element = await pickElement(page)
    if (this.running.get(key) === run) this.running.delete(key)
    return element && withoutSecrets(element, (text) => this.filled.holdsFilledSecret(key, text))
  }

  cancel(key: string): void {
    const { page } = this.running.get(key) ?? {}
    page?.run(CANCEL_JS, { world: VAULT_WORLD }).catch(() => {}) // the page is gone, and the pick with it
  }
}
