import { lazyComponent, TerminalIcon } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { useTerminalRan } from './use-terminal-ran'

export const terminalTab: RailTab = {
  id: 'terminal',
  label: RAIL_LABEL.terminal,
  icon: TerminalIcon,
  layout: 'bottom',
  ownHeader: true,
  takesKeys: true,
  /** Opens the tab when an agent or a run button uses the shell, unless the terminal has its own window. */
  useStatus({ client, shell, chat }, openUnless) {
    useTerminalRan(client, chat.state.key, () => openUnless('popped-out'))
    return { offered: shell !== undefined }
  },
  body: lazyComponent(async () => (await import('./terminal-tab')).TerminalBody),
}
