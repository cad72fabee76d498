import { isRecord, text, texts } from '@pelmoria/contract'
import type { DesktopTarget } from '@pelmoria/engine'

export const SNAPSHOTS_KEPT = 2000

const REF = /^@([A-Za-z0-9]+):e\d+$/

interface DesktopElement {
  name?: string
  /** Whether it is a password field. */
  secure: boolean
}

/** The snapshot's id in a ref; undefined for any other text. */
export const snapshotIdOf = (ref: string): string | undefined => REF.exec(ref)?.[1]

function* elementsIn(data: unknown): Generator<[ref: string, DesktopElement]> {
  if (Array.isArray(data)) for (const item of data) yield* elementsIn(item)
  if (!isRecord(data)) return
  const { ref_id: ref, name, states } = data
  if (typeof ref === 'string') yield [ref, { name: text(name), secure: texts(states).includes('secure') }]
  yield* elementsIn([data.tree, data.children, data.matches, data.match])
}

/** Remembers which application each snapshot showed, and its elements. Shared by all conversations. */
export class SnapshotMemory {
  private readonly snapshots = new Map<
    string,
    { target: DesktopTarget; elements: Map<string, DesktopElement> }
  >()

  remember(id: string, { key, label }: DesktopTarget, data: unknown): void {
    const elements = new Map([...(this.snapshots.get(id)?.elements ?? []), ...elementsIn(data)])
    this.snapshots.set(id, { target: { key, label }, elements })
    const [oldest = id] = this.snapshots.keys()
    if (this.snapshots.size > SNAPSHOTS_KEPT) this.snapshots.delete(oldest)
  }

  /** Undefined when the ref's snapshot has been forgotten. */
  find(ref: string): { target: DesktopTarget; element?: DesktopElement } | undefined {
    const snapshot = this.snapshots.get(snapshotIdOf(ref) ?? '')
    return snapshot && { target: snapshot.target, element: snapshot.elements.get(ref) }
  }
}
