import type { DocFile, EngineClient } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'

interface DocList {
  docs: DocFile[]
  /** Names of documents that are too large to be shown. */
  tooBig: string[]
  /** False when the first listing failed, as on a PC whose application knows no documents. */
  available: boolean
  loaded: boolean
  reload(): Promise<void>
}

/** A request to show a document. `n` rises with each, so that the same name can be asked for again. */
export interface DocPick {
  name: string
  n: number
}

const NO_DOCS: DocFile[] = []
const NONE: string[] = []

/** A conversation's documents, kept current. Without a key nothing is asked. */
export const useDocs = (client: EngineClient, sessionKey: string | null): DocList => {
  const { answer, problem, reload } = useAnswer(
    client,
    'doc.list',
    sessionKey ? { sessionKey } : null,
    (event) =>
      (event.type === 'doc.changed' || event.type === 'turn.ended') && event.sessionKey === sessionKey,
  )
  // A PC that has listed its documents knows them; it only did not answer this time.
  const available = problem === undefined || answer !== undefined
  const { docs = NO_DOCS, tooBig = NONE } = answer ?? {}
  return { docs, tooBig, available, loaded: answer !== undefined || !available, reload }
}

/** The document written last; among equals the first. */
export const newestDoc = (docs: readonly DocFile[]): DocFile | undefined =>
  docs.reduce((newest, doc) => (newest && newest.updatedAt >= doc.updatedAt ? newest : doc), docs[0])
