import { Button, lazyComponent, PresentationIcon } from '../../kit'
import { RAIL_LABEL } from '../../rail/texts'
import type { ChatSlides } from './use-chat-slides'

export const SlidesSheet = lazyComponent(async () => (await import('./slides-sheet')).SlidesSheet)

/** Opens the slides from the header of a chat that has no room for a rail. */
export const SlidesButton = ({ slides: { hasButton, setOpen } }: { slides: ChatSlides }) =>
  hasButton && (
    <Button variant="ghost" size="sm" onClick={() => setOpen(true)}>
      <PresentationIcon size={14} />
      {RAIL_LABEL['slides-editor']}
    </Button>
  )
