// The places around a chat where mods appear. The code of their frames loads only when a mod is on.
import type { ModInfo } from '@pelmoria/contract'
import { lazyComponent, tooltip } from '../kit'
import type { ModHost } from './mod-host'
import { placed } from './placed'

const ModFrame = lazyComponent(async () => (await import('./frame/mod-frame')).ModFrame)
const ToastArea = lazyComponent(async () => (await import('./toast-area')).ToastArea)

type Props = ModHost & { mods: readonly ModInfo[] }

/** Mods below the chat's header. */
export const ModBands = ({ mods, ...host }: Props) =>
  placed(mods, 'band').map((mod) => (
    <div key={mod.id} className="relative border-b bg-background px-2">
      <ModFrame {...host} mod={mod} />
    </div>
  ))

/** Mods at the end of the row above the composer. */
export const ModChips = ({ mods, ...host }: Props) => {
  const chips = placed(mods, 'chip')
  if (chips.length === 0) return null
  return (
    <div className="relative ml-auto flex flex-wrap justify-end gap-1">
      {chips.map((mod) => (
        <div key={mod.id} {...tooltip(mod.name)} className="rounded-full border">
          <ModFrame {...host} mod={mod} />
        </div>
      ))}
    </div>
  )
}

/** The toasts of mods, below the header and the bands and over the messages. */
export const ModToasts = ({ mods, ...host }: Props) => {
  const toasting = placed(mods, 'toast')
  return toasting.length > 0 && <ToastArea {...host} mods={toasting} />
}
