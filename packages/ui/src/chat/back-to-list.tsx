import { ChevronLeftIcon, IconButton } from '../kit'
import { UI } from '../texts'

/** A phone's button that returns to the list of conversations. */
export const BackToList = ({ onBack, className }: { onBack: () => void; className?: string }) => (
  <IconButton label={UI.toList} size="lg" onClick={onBack} className={className}>
    <ChevronLeftIcon size={20} />
  </IconButton>
)
