import type { CanvasPlaces, EngineClient } from '@pelmoria/contract'
import { PageStore } from '../kit'
import type { Point } from './layout/geometry'
import { CANVAS_COPY } from './texts'

/** The places that the person gave to the sections of a conversation's canvas. Until `loaded`, none can be moved. */
export class PlaceStore extends PageStore<CanvasPlaces & { loaded: boolean }> {
  constructor(
    private readonly client: EngineClient,
    private readonly sessionKey: string,
    private readonly toast: (text: string) => void,
  ) {
    super({ sections: {}, updatedAt: null, loaded: false })
  }

  async load(): Promise<void> {
    // If this fails, the sections cannot be moved.
    const places = await this.client.call('canvas.places', { sessionKey: this.sessionKey }).catch(() => null)
    if (places) this.set({ ...places, loaded: true })
  }

  /** Moves a section at once, and saves its place. If another window has saved meanwhile, its places are kept. */
  async place(key: string, { x, y }: Point): Promise<void> {
    const place = { x: Math.round(x), y: Math.round(y) }
    // The file keeps a limited number of places, counted from the first, so put the latest one first. It is set again
    // at the end, since `sections` may contain the section's old place.
    const withPlace = ({ sections }: CanvasPlaces) => ({ [key]: place, ...sections, [key]: place })
    const save = (stored: CanvasPlaces) =>
      this.client.call('canvas.place', {
        sessionKey: this.sessionKey,
        sections: withPlace(stored),
        ...(stored.updatedAt !== null && { base: stored.updatedAt }),
      })

    const before = this.state
    this.set({ sections: withPlace(before) })
    try {
      let answer = await save(before)
      if (answer.conflict) answer = await save(answer)
      if (answer.conflict) this.toast(CANVAS_COPY.placeBusy)
      this.set({ sections: answer.sections, updatedAt: answer.updatedAt })
    } catch (error) {
      this.toast((error as Error).message)
      this.set(before)
    }
  }
}
