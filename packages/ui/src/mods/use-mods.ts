import type { EngineClient, EngineEventType, ModInfo } from '@pelmoria/contract'
import { useAnswer } from '../client/use-answer'

const CHANGES: readonly EngineEventType[] = ['mods.changed', 'designSystem.changed', 'turn.ended']

export interface ModList {
  mods: readonly ModInfo[]
  /** Whether the latest load succeeded. */
  available: boolean
  allOff: boolean
  reload(): void
  /** Replaces the list until the next load. */
  set(mods: ModInfo[]): void
}

/** The mods of a conversation, kept current. */
export const useMods = (client: EngineClient, sessionKey: string | null): ModList => {
  const { answer, problem, reload, set } = useAnswer(
    client,
    'mods.list',
    sessionKey === null ? null : { sessionKey },
    (event) => CHANGES.includes(event.type) && 'sessionKey' in event && event.sessionKey === sessionKey,
  )
  const allOff = answer?.allOff === true
  return {
    mods: answer?.mods ?? [],
    available: answer !== undefined && problem === undefined,
    allOff,
    reload,
    set: (mods) => set({ mods, allOff }),
  }
}
