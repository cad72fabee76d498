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
import {
  endAnimations,
  readNotes,
  render,
  reportFrames,
  waitForRepaint,
  waitUntilSettled,
} from './slide-scripts.js'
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

/** Whether an exported slide may load from the address. */
const exportMayLoad = (url: string): boolean => /^(https|data|blob):/i.test(url)

/** How long to wait for charts that scripts animate. One that never stops is captured after this time. */
const RESTLESS_MS = 4000

const FRAME_EVENT = 'pelmoria-frame-asked'

const NOTES = `aside[${NOTES_ATTR}]`

/** The text of a call that runs in the page. */
const callJs = (fn: (...args: never[]) => unknown, ...args: unknown[]): string =>
  `(${fn})(${args.map((arg) => JSON.stringify(arg)).join()})`

async function drawSlide(
  page: OffscreenPage,
  slide: Slide,
  format: DrawnFormat,
  loadMs: number,
): Promise<DrawnSlide> {
  const { width, html } = slide
  const height = slide.height ?? DEFAULT_DECK_SIZE[1]
  await bounded(page.load(width, height), { ms: LOAD_MS })
  const renderAndReadNotes = async () => {
    const message: DesignHostMessage = { type: 'pelmoria-design:render', html, autoHeight: false }
    await page.run(callJs(render, message, callJs(reportFrames, FRAME_EVENT)))
    await page.run(callJs(waitUntilSettled, FRAME_EVENT, SETTLE_MS, RESTLESS_MS))
    await page.run(callJs(endAnimations))
    return page.run<string>(callJs(readNotes, NOTES, MAX_SLIDE_NOTES))
  }
  const notes = await bounded(renderAndReadNotes(), { ms: loadMs })
  const blocks =
    format === 'pptx'
      ? cleanBlocks(await page.run(callJs(extractText, NOTES, TEXT_LIMITS)), width, height)
      : []
  // `extractText` has made the text of the blocks transparent.
  if (blocks.length > 0) await page.run(callJs(waitForRepaint))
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
