import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import path from 'node:path'
import {
  type DeckReader,
  isSlideFormat,
  readDeckPages,
  SLIDES_CHANNELS,
  type SlideFormat,
  slideGoOf,
} from '@pelmoria/contract'
import { push, serve } from '../bridge/serve'
import { freePath } from '../browser/download-gate'
import type { AppWindow, DesktopPlatform, SaveOptions } from '../platform'
import type { DeckExport } from './export-deck'
import { SLIDES_COPY } from './texts'

const MAX_DECK_NAME = 40
/** Limit for a deck's exported player. It is built as one string, whose maximum length is about twice this. */
const MAX_HTML_BYTES = 256 * 1024 * 1024

const SLIDE_FILES: Record<SlideFormat, SaveOptions['filter']> = {
  pdf: { name: 'PDF', extension: 'pdf' },
  pptx: { name: 'PowerPoint', extension: 'pptx' },
  'pptx-image': { name: 'PowerPoint', extension: 'pptx' },
  html: { name: 'HTML', extension: 'html' },
}

interface SlidesDeps {
  platform: DesktopPlatform
  engine: DeckReader
  /** Null while there is no main window. */
  win(): AppWindow | null
  /** The main window and the panel windows. */
  windows(): AppWindow[]
  /**
   * Called with the presenter's window when the slide or the window's focus changes, and with null when the
   * presentation ends.
   */
  onShow(presenter: AppWindow | null): void
  exportDeck?(platform: DesktopPlatform, job: DeckExport): Promise<void>
}

const loadAndExport: SlidesDeps['exportDeck'] & {} = async (platform, job) =>
  (await import('./export-deck')).exportDeck(platform, job)

const forbidden = (): never => {
  throw new Error('forbidden')
}

/** Exports decks to files, and sends the position of a presentation to its other windows. */
export function registerSlidesIpc({
  platform,
  engine,
  win,
  windows,
  onShow,
  exportDeck = loadAndExport,
}: SlidesDeps): void {
  let presenter: AppWindow | null = null
  let unsubscribers: (() => void)[] = []
  const setPresenter = (window: AppWindow | null) => {
    const reportShow = () => onShow(window)
    const end = () => setPresenter(null)
    for (const stop of unsubscribers) stop()
    presenter = window
    unsubscribers = window
      ? [
          ...(['focus', 'blur'] as const).map((event) => window.on(event, reportShow)),
          // A page that has crashed or is hidden does not report the end.
          ...(['hide', 'reloaded', 'closed'] as const).map((event) => window.on(event, end)),
        ]
      : []
    reportShow()
  }

  let exporting = false
  const refuseWhileBusy = () => {
    if (exporting) throw new Error(SLIDES_COPY.busy)
  }

  /**
   * Reads slide by slide and picture by picture: a response with a whole deck would lack the pictures beyond its size
   * limit.
   */
  const readSlides = async (sessionKey: string, deck: string, format: SlideFormat) => {
    const outline = await engine.call('slides.outline', { sessionKey, deck })
    const names = outline.slides.filter(({ hidden }) => !hidden).map(({ name }) => name)
    const maxBytes = format === 'html' ? MAX_HTML_BYTES : undefined
    return readDeckPages({ client: engine, sessionKey, deck, names, maxBytes })
  }

  const chooseFile = async (deck: string, format: SlideFormat): Promise<string | null> => {
    const { downloads } = platform.paths
    const filter = SLIDE_FILES[format]
    const name = `${deck}.${filter.extension}`
    const chosen = await platform.saveFile({
      title: SLIDES_COPY.saveTitle,
      suggested: path.join(downloads, name),
      filter,
      parent: platform.focusedWindow() ?? win(),
    })
    if (chosen !== undefined) return chosen
    // Without a save dialog, save to the downloads folder. The page shows where the file is.
    await mkdir(downloads, { recursive: true })
    return freePath(downloads, name, existsSync)
  }

  serve(
    platform,
    SLIDES_CHANNELS,
    { from: windows, refused: forbidden },
    {
      async export(_, sessionKey, deck, format) {
        const isDeck = typeof deck === 'string' && deck.length <= MAX_DECK_NAME
        if (typeof sessionKey !== 'string' || !isDeck || !isSlideFormat(format))
          throw new Error('bad request')
        refuseWhileBusy()
        const slides = await readSlides(sessionKey, deck, format)
        const file = await chooseFile(deck, format)
        if (file === null) return null
        refuseWhileBusy() // check again, since two dialogs can be open at the same time
        exporting = true
        try {
          await exportDeck(platform, { slides, format, title: deck, file })
        } finally {
          exporting = false
        }
        platform.showInFolder(file).catch(() => {}) // the file was saved in any case
        return { path: file }
      },
      /** Passes a presentation's position on to the other windows. The first window that sends one is the presenter. */
      go({ window: sender }, value) {
        const message = slideGoOf(value)
        const others = windows().filter((window) => window !== sender)
        if (!message) return
        push(others, SLIDES_CHANNELS, 'onGo', message)
        // The index -1 only asks for the position.
        if (message.index >= 0) setPresenter(message.end ? null : (presenter ?? sender))
      },
    },
  )
}
