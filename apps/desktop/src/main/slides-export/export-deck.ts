import { once } from 'node:events'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import type { DesignFrame, SlideFormat } from '@pelmoria/contract'
import type { DesktopPlatform } from '../platform'
import { drawSlides } from './draw-slides'
import type { WriterJob, WriterMessage } from './writer-worker'

export interface DeckExport {
  slides: readonly DesignFrame[]
  format: SlideFormat
  title: string
  file: string
}

/** Draws the slides and writes them to a file. If that fails, an existing file stays unchanged. */
export async function exportDeck(
  platform: Pick<DesktopPlatform, 'offscreen'> & { paths: { resources: string } },
  { slides, format, title, file }: DeckExport,
): Promise<void> {
  // Started first, so that it loads its library while the slides are drawn.
  const writer = new Worker(path.join(platform.paths.resources, 'slides-writer.mjs'), {
    workerData: { format, title, file } satisfies WriterJob,
  })
  const written = once(writer, 'message')
  written.catch(() => {}) // not an unhandled rejection: it is awaited below
  const send = (message: WriterMessage) => writer.postMessage(message)
  try {
    if (format === 'html') for (const source of slides) send({ source })
    else for await (const drawn of drawSlides(platform, slides, format)) send({ drawn })
    send('end')
    await written
  } finally {
    await writer.terminate()
  }
}
