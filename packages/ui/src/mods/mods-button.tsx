import { useState } from 'react'
import { Button, GridIcon, lazyComponent } from '../kit'
import type { ToolButtonProps } from '../rail'
import { MOD_COPY } from './texts'

const ModsSheet = lazyComponent(async () => (await import('./mods-sheet')).ModsSheet)

/** Opens the mods in a dialog over the chat. */
export const ModsButton = ({ client, chat: { state, mods: list, docs, followUp } }: ToolButtonProps) => {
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
      {open && state.key !== null && (
        <ModsSheet
          client={client}
          sessionKey={state.key}
          list={list}
          onSend={followUp}
          onOpenDoc={docs.openDoc}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
