import { browserTab } from '../browser/entry'
import { businessCardsTab } from '../business-cards/entry'
import { canvasTab } from '../canvas/entry'
import { docTab } from '../docs/entry'
import { imageTab, videoTab } from '../generation/entry'
import { mailTab } from '../mail/entry'
import { modsTab } from '../mods/entry'
import { officeTab } from '../office/entry'
import type { RailTab } from '../rail'
import { backgroundTab } from '../rail/background/entry'
import { filesTab } from '../rail/files/entry'
import { infoTab } from '../rail/info/entry'
import { sideTab } from '../rail/side/entry'
import { todosTab } from '../rail/todos/entry'
import { sheetTab } from '../sheets/entry'
import { slidesTab } from '../slides/entry'
import { taxTab } from '../tax/entry'
import { terminalTab } from '../terminal/entry'

/** The tools beside a conversation, in the order of their buttons. */
export const RAIL_TABS: readonly RailTab[] = [
  todosTab,
  filesTab,
  docTab,
  canvasTab,
  slidesTab,
  sheetTab,
  browserTab,
  imageTab,
  videoTab,
  taxTab,
  businessCardsTab,
  mailTab,
  terminalTab,
  sideTab,
  backgroundTab,
  officeTab,
  infoTab,
  modsTab,
]
