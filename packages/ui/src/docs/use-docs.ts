import type { DocFile, EngineClient } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'

interface DocList {
  docs: DocFile[]
  /** Names of documents that are too large to be shown. */
  tooBig: string[]
  /** False when the first listing failed, for example on a PC whose version has no documents. */
  available: boolean
  loaded: boolean
  reload(): Promise<void>
}

/** A request to show a document. `n` increases with each request, so that the same name can be requested again. */
export interface DocPick {
  name: string
  n: number
}

const NO_DOCS: DocFile[] = []
const NONE: string[] = []

/** A conversation's documents, updated on each change. Without a key nothing is requested. */
export const useDocs = (client: EngineClient, sessionKey: string | null): DocList => {
  const { answer, problem, reload } = useAnswer(
    client,
    'doc.list',
    sessionKey ? { sessionKey } : null,
    (event) =>
      (event.type === 'doc.changed' || event.type === 'turn.ended') && event.sessionKey === sessionKey,
  )
  // If an earlier listing worked, the PC supports documents and only this request failed.
  const available = problem === undefined || answer !== undefined
  const { docs = NO_DOCS, tooBig = NONE } = answer ?? {}
  return { docs, tooBig, available, loaded: answer !== undefined || !available, reload }
}

/** The document written last; the first one if several have the same time. */
export const newestDoc = (docs: readonly DocFile[]): DocFile | undefined =>
  docs.reduce((newest, doc) => (newest && newest.updatedAt >= doc.updatedAt ? newest : doc), docs[0])
