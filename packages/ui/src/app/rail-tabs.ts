import { browserTab } from '../browser/entry'
import type { RailTab } from '../rail'
import { backgroundTab } from '../rail/background/entry'
import { filesTab } from '../rail/files/entry'
import { infoTab } from '../rail/info/entry'
import { sideTab } from '../rail/side/entry'
import { todosTab } from '../rail/todos/entry'
import { terminalTab } from '../terminal/entry'

/** The tools beside a conversation, in the order of their buttons. */
export const RAIL_TABS: readonly RailTab[] = [
  todosTab,
  filesTab,
  browserTab,
  terminalTab,
  sideTab,
  backgroundTab,
  infoTab,
]
