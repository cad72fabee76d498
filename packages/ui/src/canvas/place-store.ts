import type { CanvasPlaces, EngineClient } from '@pelmoria/contract'
import { PageStore } from '../kit'
import type { Point } from './layout/geometry'
import { CANVAS_COPY } from './texts'

/** Where the person has put the sections of one conversation's canvas. None can be moved until that is `loaded`. */
export class PlaceStore extends PageStore<CanvasPlaces & { loaded: boolean }> {
  private readonly client: EngineClient
  private readonly sessionKey: string
  private readonly toast: (text: string) => void

  constructor(client: EngineClient, sessionKey: string, toast: (text: string) => void) {
    super({ sections: {}, updatedAt: null, loaded: false })
    this.client = client
    this.sessionKey = sessionKey
    this.toast = toast
  }

  async load(): Promise<void> {
    const places = await this.client.call('canvas.places', { sessionKey: this.sessionKey }).catch(() => null) // they stay fixed
    if (places) this.set({ ...places, loaded: true })
  }

  /** Shows the place at once. If another window saved meanwhile, it is added to that window's places. */
  async place(key: string, { x, y }: Point): Promise<void> {
    const place = { x: Math.round(x), y: Math.round(y) }
    // The file holds only so many, from the first on. So the ones that were moved last stand there.
    const withPlace = ({ sections }: CanvasPlaces) => ({ [key]: place, ...sections, [key]: place })
    const save = (over: CanvasPlaces) =>
      this.client.call('canvas.place', {
        sessionKey: this.sessionKey,
        sections: withPlace(over),
        ...(over.updatedAt !== null && { base: over.updatedAt }),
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
