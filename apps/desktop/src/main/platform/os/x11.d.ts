/** Types for the part of the package `x11` that is used here; it has none of its own. */
declare module 'x11' {
  // MapWindow, UnmapWindow and ChangeProperty take no callback, so a caller gets no word of their
  // outcome here. That is why X11Windows polls WM_STATE after mapping or unmapping.
  export interface XClient {
    InternAtom(onlyIfExists: boolean, name: string, done: (error: Error | null, atom: number) => void): void
    /**
     * X11 counts `offset` and `length` in units of four bytes, so a length of 10,000 reads at most
     * 40,000 bytes. Type 0 accepts a property of any type.
     */
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: (error: Error | null, property: { data: Buffer }) => void,
    ): void
    /**
     * With format 32 the data is a row of four-byte items, so its length must be a multiple of
     * four.
     */
    ChangeProperty(replace: 0, window: number, name: number, type: number, format: 32, data: Buffer): void
    QueryPointer(
      window: number,
      done: (error: Error | null, pointer: { rootX: number; rootY: number }) => void,
    ): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(destination: number, propagate: 0, eventMask: number, event: Record<string, unknown>): void
    SendClientMessage(destination: number, window: number, type: number, format: 32, data: number[]): void
    on(event: 'error' | 'end', run: () => void): void
  }

  export interface XDisplay {
    client: XClient
    screen: { root: number }[]
  }

  export const eventMask: { SubstructureRedirect: number; SubstructureNotify: number }
  export function createClient(
    options: { display: string },
    done: (error: Error | null, display: XDisplay) => void,
  ): void
  const x11: { eventMask: typeof eventMask; createClient: typeof createClient }
  export default x11
}
