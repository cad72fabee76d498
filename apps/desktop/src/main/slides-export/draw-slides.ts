import {
  DEFAULT_DECK_SIZE,
  type DesignFrame,
  type DesignHostMessage,
  MAX_SLIDE_NOTES,
  NOTES_ATTR,
  type SlideFormat,
} from '@pelmoria/contract'
import { bounded, errorText, TimedOut } from '@pelmoria/engine/basics'
import type { DesktopPlatform, OffscreenPage } from '../platform'
import { extractText } from './extract-text.js'
import { cleanBlocks, TEXT_LIMITS, type TextBlock } from './text-blocks'
import { SLIDES_COPY } from './texts'

/** The time limit for loading the sandbox page, and again for the slide in it. */
const LOAD_MS = 20_000
/**
 * How long nothing must have changed after the fonts are ready. Styles from a CDN and entrance animations come later.
 */
export const SETTLE_MS = 600

export interface DrawnSlide {
  /** A PDF for the format "pdf", else a PNG. */
  bytes: Uint8Array
  width: number
  height: number
  notes: string
  /** The text that was removed from the picture. */
  blocks: TextBlock[]
}

type DrawnFormat = Exclude<SlideFormat, 'html'>
type Slide = Pick<DesignFrame, 'width' | 'height' | 'html'>

const exportMayLoad = (url: string): boolean => /^(https|data|blob):/i.test(url)

/** How long to wait for charts that scripts animate. One that never stops is captured after this time. */
const RESTLESS_MS = 4000

const FRAME_EVENT = 'pelmoria-frame-asked'

/**
 * Reports animation frames. Runs in the script context of the slide, since its frames cannot be observed from outside.
 */
const REPORT_FRAMES_JS = `{
  const ask = requestAnimationFrame
  window.requestAnimationFrame = (callback) => {
    dispatchEvent(new Event('${FRAME_EVENT}'))
    return ask(callback)
  }
}`

/** Waits until no script has changed or drawn anything for a while. */
const SETTLED_JS = `new Promise((resolve) => {
  const settle = () => setTimeout(resolve, ${SETTLE_MS})
  let timer = settle()
  const wait = () => {
    clearTimeout(timer)
    timer = settle()
  }
  new MutationObserver(wait).observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
  addEventListener('${FRAME_EVENT}', wait)
  setTimeout(resolve, ${RESTLESS_MS})
})`

/**
 * Sends the slide to the sandbox page as its host does. The page removes every listener when it loads the slide, so a
 * timer waits for that.
 */
const renderScript = (html: string) => `(async () => {
  const empty = document.documentElement
  document.head.append(Object.assign(document.createElement('script'), { textContent: ${JSON.stringify(REPORT_FRAMES_JS)} }))
  postMessage(${JSON.stringify({ type: 'pelmoria-design:render', html, autoHeight: false } satisfies DesignHostMessage)}, '*')
  while (document.documentElement === empty || document.readyState !== 'complete') {
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  await document.fonts.ready
})()`

const NOTES_JS = `[...document.querySelectorAll('aside[${NOTES_ATTR}]')]
  .filter((aside) => !aside.parentElement.closest('aside[${NOTES_ATTR}]'))
  .map((aside) => aside.textContent).join('\\n').trim().slice(0, ${MAX_SLIDE_NOTES})`

/**
 * Shows elements in their final state, even if they are not visible yet or still moving. Then removes their animation,
 * since a busy browser may go on drawing one that has ended.
 */
const END_ANIMATIONS_JS = `document.getAnimations()
  .filter(({ playState, effect }) => playState === 'running' && Number.isFinite(effect?.getComputedTiming().endTime))
  .forEach((animation) => {
    animation.finish()
    try {
      animation.commitStyles()
      animation.cancel()
    } catch {} // a pseudo-element has no styles of its own to keep, so it stays with its ended animation
  })`

const WORDS_JS = `(${extractText})('aside[${NOTES_ATTR}]', ${JSON.stringify(TEXT_LIMITS)})`

const REPAINT_JS = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))'

async function drawSlide(
  page: OffscreenPage,
  slide: Slide,
  format: DrawnFormat,
  loadMs: number,
): Promise<DrawnSlide> {
  const { width } = slide
  const height = slide.height ?? DEFAULT_DECK_SIZE[1]
  await bounded(page.load(width, height), { ms: LOAD_MS })
  const renderAndReadNotes = async () => {
    await page.run(renderScript(slide.html))
    await page.run(SETTLED_JS)
    await page.run(END_ANIMATIONS_JS)
    return page.run<string>(NOTES_JS)
  }
  const notes = await bounded(renderAndReadNotes(), { ms: loadMs })
  const blocks = format === 'pptx' ? cleanBlocks(await page.run(WORDS_JS), width, height) : []
  if (blocks.length > 0) await page.run(REPAINT_JS)
  return { bytes: await (format === 'pdf' ? page.pdf() : page.png()), width, height, notes, blocks }
}

/**
 * Draws one slide after another in an offscreen page, with every build step visible. Throws at the first slide that
 * fails.
 */
export async function* drawSlides(
  platform: Pick<DesktopPlatform, 'offscreen'>,
  slides: readonly Slide[],
  format: DrawnFormat,
  loadMs = LOAD_MS,
): AsyncGenerator<DrawnSlide> {
  const page = await platform.offscreen({ page: 'design-sandbox.html', allow: exportMayLoad })
  try {
    for (const [index, slide] of slides.entries()) {
      yield await bounded(drawSlide(page, slide, format, loadMs), { ms: 2 * LOAD_MS + 10_000 }).catch(
        (error) => {
          const reason = error instanceof TimedOut ? SLIDES_COPY.tooSlow : errorText(error)
          throw new Error(SLIDES_COPY.failed(index + 1, reason))
        },
      )
    }
  } finally {
    await page.destroy()
  }
}
