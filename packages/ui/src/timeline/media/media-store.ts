import type { EngineClient, Timeline, TimelineSource, TimelineSources } from '@pelmoria/contract'
import { olderPc } from '../../client/older-pc'
import { mediaClipsIn } from '../edit/clips'
import { TL } from '../texts'
import { loadTimelineMedia } from './load-timeline-media'
import { OnceStore } from './once-store'

/** Media are loaded if the play head needs them within this many seconds before or after its time. */
const NEAR_BEFORE = 1
const NEAR_AFTER = 6

const IMAGE_DIR = '.pelmoria/image/'

export interface LoadedMedia {
  kind: TimelineSource['kind']
  /** Undefined if the medium could not be loaded. */
  url?: string
}

export interface MediaPlace {
  client: EngineClient
  sessionKey: string
  /** The timeline's file. */
  name: string
  /**
   * Resolves to an address of a generated file. Used only if the PC's application is too old to offer a timeline's
   * media.
   */
  load: (file: string) => Promise<string>
}

/** The media that the monitor plays, as object URLs. */
export class MediaStore extends OnceStore<LoadedMedia> {
  private oldPc = false

  constructor(private readonly place: MediaPlace) {
    super(({ url }) => url && URL.revokeObjectURL(url))
  }

  /** Loads the media that are needed around a time. */
  loadNear(timeline: Timeline, sources: TimelineSources, time: number): void {
    for (const { media } of mediaClipsIn(timeline, time - NEAR_BEFORE, time + NEAR_AFTER)) {
      const source = Object.hasOwn(sources, media) ? sources[media] : undefined
      if (!source) continue
      const version = `${source.kind}\n${source.file}\n${source.updatedAt}`
      this.fetchOnce(media, version, () => this.load(media, source))
    }
  }

  private async load(media: string, { kind, file = '' }: TimelineSource): Promise<LoadedMedia> {
    if (!kind) return { kind }
    // Without an address, the monitor shows that the medium is missing.
    return this.loadUrl(media, file).then(
      (url) => ({ kind, url }),
      () => ({ kind }),
    )
  }

  /** An older PC does not offer the timeline's media, only the files of the image folder. */
  private async loadUrl(media: string, file: string): Promise<string> {
    const { client, sessionKey, name, load } = this.place
    if (!this.oldPc) {
      try {
        return await loadTimelineMedia(client, sessionKey, name, media)
      } catch (error) {
        if (!olderPc(error)) throw error
        this.oldPc = true
      }
    }
    if (!file.startsWith(IMAGE_DIR)) throw new Error(TL.noPreview)
    return load(file.slice(IMAGE_DIR.length))
  }
}
