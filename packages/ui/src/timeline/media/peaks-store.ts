import type { Timeline, TimelineSource, TimelineSources } from '@pelmoria/contract'
import { bytesOf } from '../../attachments/save-file'
import { olderPc } from '../../client/older-pc'
import { mediaClipsIn } from '../edit/clips'
import type { MediaPlace } from './media-store'
import { OnceStore } from './once-store'

/** The volume of a medium over time, from 0 to 255. */
export interface Peaks {
  bins: Uint8Array
  perSecond: number
}

const hasSound = ({ kind, audio }: TimelineSource): boolean =>
  kind === 'audio' || (kind === 'video' && !!audio)

/** The waveforms of the clips that are or were in sight. */
export class PeaksStore extends OnceStore<Peaks> {
  private oldPc = false

  constructor(private readonly place: MediaPlace) {
    super()
  }

  loadBetween(timeline: Timeline, sources: TimelineSources, from: number, to: number): void {
    for (const { media } of mediaClipsIn(timeline, from, to)) {
      const source = Object.hasOwn(sources, media) ? sources[media] : undefined
      if (source && hasSound(source) && !this.oldPc)
        this.fetchOnce(media, `${source.file}\n${source.seconds}\n${source.updatedAt}`, () =>
          this.load(media),
        )
    }
  }

  /** Resolves to undefined after a failure: a clip can do without its waveform. */
  private async load(media: string): Promise<Peaks | undefined> {
    const { client, sessionKey, name } = this.place
    try {
      const { peaks, perSecond } = await client.call('timeline.peaks', { sessionKey, name, media })
      return { bins: bytesOf(peaks), perSecond }
    } catch (error) {
      if (olderPc(error)) this.oldPc = true
      return undefined
    }
  }
}
