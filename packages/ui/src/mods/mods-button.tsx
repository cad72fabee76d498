import { useState } from 'react'
import { Button, GridIcon, lazyComponent } from '../kit'
import type { ModHost } from './mod-host'
import { MOD_COPY } from './texts'
import type { ModList } from './use-mods'

const ModsSheet = lazyComponent(async () => (await import('./mods-sheet')).ModsSheet)

/** In the header of a chat without a rail. It opens the mods over the chat. */
export const ModsButton = ({ list, ...host }: ModHost & { list: ModList }) => {
  const [open, setOpen] = useState(false)
  return (
    <>
      {list.available && list.mods.length > 0 && (
        <Button variant="ghost" size="sm" onClick={() => setOpen(true)}>
          <GridIcon size={14} />
          {MOD_COPY.tab}
          {list.mods.some(({ state }) => state === 'ask') && (
            <span role="img" aria-label={MOD_COPY.asking} className="size-1.5 rounded-full bg-warning" />
          )}
        </Button>
      )}
      {open && <ModsSheet {...host} list={list} onClose={() => setOpen(false)} />}
    </>
  )
}
