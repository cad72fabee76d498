import type { ReactNode } from 'react'
import { BackToList } from '../chat'
import { IconButton, MenuIcon } from '../kit'
import { APP_COPY } from './texts'

type Props = {
  /** On a phone, away from the list. */
  onBack?: () => void
  /** Absent where the sidebar never is a sheet. */
  sheet?: { open: boolean; set: (open: boolean) => void }
  /** How the connection stands. */
  children: ReactNode
}

/** Heads the screen of a PC that is driven from elsewhere. */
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
