import type { Fields } from '../http'

/** A timestamp in microseconds. */
export class Time {
  constructor(readonly micros: number) {}

  get iso(): string {
    return new Date(this.micros / 1000).toISOString()
  }
}

export interface Document {
  path: string
  data: Fields
  created: Time
  updated: Time
}

/** One change of a commit. Null deletes the document; `merge` keeps the other fields. */
export interface Write {
  path: string
  data: Fields | null
  merge?: boolean
}

/** The contents of the document store. */
export class Documents {
  private readonly collections = new Map<string, Map<string, Document>>()
  private readonly listeners = new Set<(paths: string[]) => void>()
  private last = 0

  constructor(readonly now: () => number) {}

  /** Returns a timestamp that is later than all previous ones. */
  tick(): Time {
    this.last = Math.max(this.last + 1, this.now() * 1000)
    return new Time(this.last)
  }

  get(path: string): Document | undefined {
    return this.collections.get(collectionOf(path))?.get(path)
  }

  list(collection: string): Document[] {
    return [...(this.collections.get(collection)?.values() ?? [])]
  }

  commit(writes: Write[], time = this.tick()): void {
    for (const { path, data, merge } of writes) {
      const collection = this.collections.get(collectionOf(path)) ?? new Map<string, Document>()
      this.collections.set(collectionOf(path), collection)
      const before = collection.get(path)
      const kept = merge ? before?.data : {}
      if (data === null) collection.delete(path)
      else
        collection.set(path, {
          path,
          data: { ...kept, ...data },
          created: before?.created ?? time,
          updated: time,
        })
    }
    for (const listener of this.listeners) listener(writes.map(({ path }) => path))
  }

  onCommit(listener: (paths: string[]) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }
}

export const collectionOf = (path: string): string => path.slice(0, path.lastIndexOf('/'))

export const idOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/** The room's members by user id: true for current ones, false for former ones. */
export const membersOf = (documents: Documents, roomId: string): Record<string, boolean> =>
  (documents.get(`rooms/${roomId}`)?.data.members ?? {}) as Record<string, boolean>
