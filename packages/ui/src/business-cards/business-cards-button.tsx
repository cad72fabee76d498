import { useState } from 'react'
import { appShown, useApps } from '../apps/use-apps'
import { Button, ContactCardIcon, lazyComponent } from '../kit'
import type { ToolButtonProps } from '../rail'
import { RAIL_LABEL } from '../rail/texts'

const CardsSheet = lazyComponent(async () => (await import('./cards-sheet')).CardsSheet)

/** Opens the business cards in a dialog over the chat. */
export const BusinessCardsButton = ({ client }: ToolButtonProps) => {
  const [open, setOpen] = useState(false)
  const shown = appShown(useApps(client), 'cards')
  return (
    <>
      {shown && (
        <Button variant="ghost" size="sm" onClick={() => setOpen(true)}>
          <ContactCardIcon size={14} />
          {RAIL_LABEL.cards}
        </Button>
      )}
      {open && <CardsSheet client={client} onClose={() => setOpen(false)} />}
    </>
  )
}
