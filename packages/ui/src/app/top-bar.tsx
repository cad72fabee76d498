import type { ReactNode } from 'react'
import { BackToList } from '../chat'
import { IconButton, MenuIcon } from '../kit'
import { APP_COPY } from './texts'

type Props = {
  /** Returns to the list on a phone. */
  onBack?: () => void
  /** Opens the sidebar, which covers the screen on a tablet. Absent on a phone and in the settings. */
  sheet?: { open: boolean; set: (open: boolean) => void }
  /** The state of the connection. */
  children: ReactNode
}

/** The header of a page that controls another PC. */
export const TopBar = ({ onBack, sheet, children }: Props) => (
  <header data-top-bar>
    <div>
      {onBack && <BackToList onBack={onBack} />}
      {sheet && (
        <IconButton
          data-nav-toggle
          label={APP_COPY.list}
          aria-expanded={sheet.open}
          onClick={() => sheet.set(!sheet.open)}
        >
          <MenuIcon size={18} />
        </IconButton>
      )}
    </div>
    {children}
  </header>
)
