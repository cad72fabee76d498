import type { EngineClient, WorkFile, WorkKind } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'

export interface WorkList {
  files: WorkFile[]
  /** Names of files that are too large to be shown. */
  tooBig: string[]
  /** False when the first listing failed, as on a PC whose application knows no work files. */
  available: boolean
  loaded: boolean
  reload(): Promise<void>
}

const NO_FILES: WorkFile[] = []
const NONE: string[] = []

/** A conversation's work files of one kind, kept current. Without a key nothing is asked. */
export const useWork = (client: EngineClient, sessionKey: string | null, kind: WorkKind): WorkList => {
  const { answer, problem, reload } = useAnswer(
    client,
    'work.list',
    sessionKey ? { sessionKey, kind } : null,
    (event) =>
      (event.type === 'turn.ended' || (event.type === 'work.changed' && event.kind === kind)) &&
      event.sessionKey === sessionKey,
  )
  // If the first listing fails, the PC's application does not know work files. Later failures are connection problems.
  const available = problem === undefined || answer !== undefined
  const { files = NO_FILES, tooBig = NONE } = answer ?? {}
  return { files, tooBig, available, loaded: answer !== undefined || !available, reload }
}
