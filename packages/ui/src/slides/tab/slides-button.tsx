import { useState } from 'react'
import { Button, lazyComponent, PresentationIcon } from '../../kit'
import type { ToolButtonProps } from '../../rail'
import { RAIL_LABEL } from '../../rail/texts'

const SlidesSheet = lazyComponent(async () => (await import('./slides-sheet')).SlidesSheet)

/** Opens the slides over the chat. */
export const SlidesButton = ({ client, chat: { slides, followUp } }: ToolButtonProps) => {
  const [open, setOpen] = useState(false)
  const { shown, sessionKey } = slides
  return (
    <>
      {shown && (
        <Button variant="ghost" size="sm" onClick={() => setOpen(true)}>
          <PresentationIcon size={14} />
          {RAIL_LABEL['slides-editor']}
        </Button>
      )}
      {open && sessionKey !== null && (
        <SlidesSheet
          client={client}
          sessionKey={sessionKey}
          onAsk={followUp}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
