// A worker thread that receives a deck's slides one by one, then builds the file and writes it.

import { on } from 'node:events'
import { parentPort, workerData } from 'node:worker_threads'
import { buildDeckHtml, type PlayerSlide, type SlideFormat } from '@pelmoria/contract'
import { writeFileDurableSync } from '@pelmoria/engine/basics'
import type { DrawnSlide } from './draw-slides'

export interface WriterJob {
  format: SlideFormat
  title: string
  file: string
}

export type WriterMessage = { source: PlayerSlide } | { drawn: DrawnSlide } | 'end'

const { format, title, file } = workerData as WriterJob
const sources: PlayerSlide[] = []
const drawn: DrawnSlide[] = []

const loadBuilder = async (): Promise<() => Promise<string | Uint8Array>> => {
  if (format === 'html') return async () => buildDeckHtml(sources, title)
  if (format === 'pdf') {
    const { joinPdfs } = await import('./join-pdfs')
    return () => joinPdfs(drawn.map(({ bytes }) => bytes))
  }
  const { buildPptx } = await import('./build-pptx')
  return () => buildPptx(drawn, title)
}

if (!parentPort) throw new Error('the slides writer runs as a worker thread')
const build = await loadBuilder()
for await (const [message] of on(parentPort, 'message') as AsyncIterable<[WriterMessage]>) {
  if (message === 'end') break
  if ('source' in message) sources.push(message.source)
  else drawn.push(message.drawn)
}
writeFileDurableSync(file, await build())
parentPort.postMessage('written')
