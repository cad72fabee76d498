import { type DesignFrame, deckSlides, ExportCancelled } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import type { RemoteDeck } from '../store'
import { WEB_EXPORT_COPY as COPY } from './texts'
import { saveHtml, webDeckHtml } from './web-deck-html'

/** Exports the open deck as one HTML file that the browser downloads. Leaving the screen cancels it. */
export const useHtmlExport = (
  { client, sessionKey, deck }: Pick<RemoteDeck, 'client' | 'sessionKey' | 'deck'>,
  slides: readonly DesignFrame[],
  say: (text: string) => void,
) => {
  const [progress, setProgress] = useState<{ done: number; total: number }>()
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  const start = async (): Promise<void> => {
    if (running.current) return
    const names = deckSlides(slides, deck).map(({ name }) => name)
    if (names.length === 0) return say(COPY.none)
    running.current = new AbortController()
    const { signal } = running.current
    const onProgress = (done: number, total: number) => signal.aborted || setProgress({ done, total })
    try {
      const html = await webDeckHtml({ client, sessionKey, deck, names, signal, onProgress })
      if (signal.aborted) throw new ExportCancelled()
      saveHtml(html, `${deck}.html`)
      say(COPY.done(`${deck}.html`))
    } catch (error) {
      const message = error instanceof Error && error.message
      say(signal.aborted ? COPY.cancelled : message || COPY.failed(String(error)))
    } finally {
      running.current = undefined
      setProgress(undefined)
    }
  }

  return { progress, start, cancel: () => running.current?.abort() }
}
