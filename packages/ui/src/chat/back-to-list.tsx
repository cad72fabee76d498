import { ChevronLeftIcon, IconButton } from '../kit'
import { UI } from '../texts'

/** A phone's way back to the conversations. */
export const BackToList = ({ onBack, className }: { onBack: () => void; className?: string }) => (
  <IconButton label={UI.toList} size="lg" onClick={onBack} className={className}>
    <ChevronLeftIcon size={20} />
  </IconButton>
)
