import type { EngineClient, ModFolder, ModInfo } from '@pelmoria/contract'
import { useState } from 'react'
import { EmptyState, Notice } from '../kit'
import { ModCard } from './mod-card'
import { MOD_COPY } from './texts'

type Props = ModFolder & {
  client: EngineClient
  mods: readonly ModInfo[]
  allOff: boolean
  /** Called with the folder's new list after a change. */
  onMods: (mods: ModInfo[]) => void
  /** Called after an error, since the cards may show an outdated version of a mod. */
  reload: () => void
  /** Leaves out the closing note. */
  bare?: boolean
}

/** The list in which the person turns each mod on or off. */
export const ModsManage = ({
  client,
  sessionKey,
  projectId = null,
  mods,
  allOff,
  onMods,
  reload,
  bare,
}: Props) => {
  const [busy, setBusy] = useState<readonly string[]>([])
  const [problem, setProblem] = useState<string>()

  const trust = async ({ id, data, file, hash }: ModInfo, on: boolean) => {
    setBusy((ids) => [...ids, id])
    setProblem(undefined)
    try {
      const folder = sessionKey === undefined ? { projectId } : { sessionKey }
      onMods((await client.call('mods.trust', { ...folder, id, on, ...(on && { data, file, hash }) })).mods)
    } catch (error) {
      setProblem((error as Error).message || MOD_COPY.failed)
      reload()
    }
    setBusy((ids) => ids.filter((other) => other !== id))
  }

  if (mods.length === 0) return <EmptyState>{MOD_COPY.empty}</EmptyState>
  return (
    <div className="flex flex-col gap-3">
      {problem && <Notice tone="failed">{problem}</Notice>}
      {allOff && <Notice tone="quiet">{MOD_COPY.allOff}</Notice>}
      <ul className="flex flex-col gap-2">
        {mods.map((mod) => (
          <ModCard
            key={mod.id}
            mod={mod}
            busy={busy.includes(mod.id)}
            onSwitch={allOff ? undefined : (on) => trust(mod, on)}
          />
        ))}
      </ul>
      {!bare && <p className="text-xs leading-4.5 text-muted-foreground">{MOD_COPY.note}</p>}
    </div>
  )
}
