import type { TrackKind } from '@pelmoria/contract'

/** The width of the column with the tracks' names, in pixels. */
export const LABEL_W = 40

/** Converts pointer positions to times and tracks. */
export class Lane {
  /** Pixels for each second. */
  pps = 1
  private content: HTMLElement | null = null

  /** The `ref` of the element that holds ruler and tracks. */
  attach = (content: HTMLElement | null): void => {
    this.content = content
  }

  secondsAtX(x: number): number {
    return this.content ? (x - this.content.getBoundingClientRect().left - LABEL_W) / this.pps : 0
  }

  /** The id of the track at this height, if it is of that kind. */
  trackAtY(y: number, kind: TrackKind): string | undefined {
    for (const row of this.content?.querySelectorAll<HTMLElement>(`[data-track][data-kind="${kind}"]`) ??
      []) {
      const { top, bottom } = row.getBoundingClientRect()
      if (y >= top && y < bottom) return row.dataset.track
    }
    return undefined
  }
}
