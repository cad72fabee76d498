import type { EngineClient, EngineEventType, ModInfo } from '@pelmoria/contract'
import { useState } from 'react'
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
  const { answer, problem, reload } = useAnswer(
    client,
    'mods.list',
    sessionKey === null ? null : { sessionKey },
    (event) => CHANGES.includes(event.type) && 'sessionKey' in event && event.sessionKey === sessionKey,
  )
  const [override, setOverride] = useState<{ replaced: typeof answer; mods: ModInfo[] }>()
  return {
    mods: (override?.replaced === answer ? override?.mods : answer?.mods) ?? [],
    available: answer !== undefined && problem === undefined,
    allOff: answer?.allOff === true,
    reload,
    set: (mods) => setOverride({ replaced: answer, mods }),
  }
}
