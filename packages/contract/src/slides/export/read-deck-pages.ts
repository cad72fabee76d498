import type { DesignFrame } from '../../design'
import { type DeckPicture, MAX_FRAME_NAMES, MAX_SLIDES, shownSlides } from '../deck'
import { type DeckReader, fillPictures, readPicture } from '../deck-pictures'
import { DECK_EXPORT_COPY as COPY } from './texts'

const PICTURE_READS = 3
/** How many times slides that changed during the export are read again. */
const REREADS = 5

export class ExportCancelled extends Error {
  constructor() {
    super(COPY.cancelled)
  }
}

export interface DeckPagesOptions {
  client: DeckReader
  sessionKey: string
  deck: string
  /** In deck order. */
  names: readonly string[]
  signal?: { readonly aborted: boolean }
  onProgress?(done: number, total: number): void
  /** The limit for all slides with their pictures. Checked before the pictures are read. */
  maxBytes?: number
  /** Returns a picture's data URL if the caller already has it. */
  cached?(picture: DeckPicture): string | undefined
}

/** The slides that an export contains. */
export const deckSlides = (frames: readonly DesignFrame[], deck: string): DesignFrame[] =>
  shownSlides(frames, deck).slice(0, MAX_SLIDES)

/** The length of a picture's data URL. Its longest prefix, "data:image/svg+xml;base64,", has 26 characters. */
const urlLength = (bytes: number) => 26 + 4 * Math.ceil(bytes / 3)

/** The length of a slide's HTML once its tokens are replaced by pictures. */
const filledLength = (html: string, pictures: readonly DeckPicture[]): number =>
  pictures.reduce(
    (length, { token, bytes }) => length + (html.split(token).length - 1) * (urlLength(bytes) - token.length),
    html.length,
  )

const versionOf = ({ src, bytes, updatedAt }: DeckPicture) => [src, bytes, updatedAt].join('\n')

/**
 * Reads the named slides with all their pictures, without hidden slides. Throws when a picture cannot be read. If the
 * deck changes during the export, it returns the slides of the changed deck.
 */
export const readDeckPages = async ({
  client,
  sessionKey,
  deck,
  names,
  signal,
  onProgress,
  maxBytes = Number.POSITIVE_INFINITY,
  cached,
}: DeckPagesOptions): Promise<DesignFrame[]> => {
  const urls = new Map<string, string>()
  const pages = new Map<string, DesignFrame>()
  const lengths = new Map<string, number>()

  const stopIfCancelled = () => {
    if (signal?.aborted) throw new ExportCancelled()
  }

  const read = async (picture: DeckPicture) => {
    stopIfCancelled()
    try {
      return await readPicture(client, sessionKey, deck, picture.src)
    } catch {
      stopIfCancelled()
      throw new Error(COPY.noPicture(picture.src))
    }
  }

  const readPictures = async (pictures: DeckPicture[]) => {
    const left = pictures.filter((picture) => !urls.has(versionOf(picture)))
    const reader = async () => {
      try {
        for (let picture = left.shift(); picture; picture = left.shift()) {
          urls.set(versionOf(picture), cached?.(picture) ?? (await read(picture)))
        }
      } finally {
        left.length = 0 // After a failure the other readers stop.
      }
    }
    await Promise.all(Array.from({ length: PICTURE_READS }, reader))
  }

  const readPages = async (wanted: readonly string[]) => {
    const queue = [...wanted]
    while (queue.length > 0) {
      stopIfCancelled()
      const batch = queue.splice(0, MAX_FRAME_NAMES)
      const { frames, pictures, rest } = await client.call('slides.frames', {
        sessionKey,
        deck,
        names: batch,
      })
      stopIfCancelled()
      if (frames.length === 0 && rest.length > 0) throw new Error(COPY.failed(COPY.notSent))
      queue.unshift(...batch.filter((name) => rest.includes(name)))

      for (const { name, html } of frames) lengths.set(name, filledLength(html, pictures))
      const estimate = [...lengths.values()].reduce((sum, length) => sum + length, 0)
      if (estimate > maxBytes) throw new Error(COPY.tooBig(maxBytes, estimate))

      await readPictures(pictures.filter(({ token }) => frames.some(({ html }) => html.includes(token))))
      stopIfCancelled()
      for (const frame of frames) {
        pages.set(frame.name, {
          ...frame,
          deck,
          // The pictures are inserted on access, so that one that is on every slide is in memory only once.
          get html() {
            return fillPictures(frame.html, pictures, (picture) => urls.get(versionOf(picture)))
          },
        })
      }
      onProgress?.(Math.min(pages.size, names.length), names.length)
    }
  }

  onProgress?.(0, names.length)
  await readPages(names)
  let order = names
  for (let reread = 0; reread < REREADS; reread++) {
    // If slides were renamed meanwhile, one could be missing and another appear twice.
    const { slides } = await client.call('slides.outline', { sessionKey, deck })
    const currentSlides = new Map(slides.map((slide) => [slide.name, slide]))
    const isCurrent = (name: string) => pages.get(name)?.updatedAt === currentSlides.get(name)?.updatedAt
    if (order.every(isCurrent)) break
    order = slides.flatMap(({ name, hidden }) => (hidden ? [] : name))
    await readPages(order.filter((name) => !isCurrent(name)))
  }

  const slides = deckSlides(
    order.flatMap((name) => pages.get(name) ?? []),
    deck,
  )
  if (slides.length === 0) throw new Error(COPY.none)
  return slides
}
