import { APP_MIRROR_CHANNELS } from './app-mirror'
import { APPLICATION_CHANNELS } from './application'
import { APPROVAL_POPUP_CHANNELS } from './approval-popup'
import { BAND_CHANNELS } from './band'
import { BROWSER_CHANNELS } from './browser'
import type { Channels } from './channels'
import { DOWNLOADS_CHANNELS } from './downloads'
import { FOLDER_LIST_CHANNELS } from './folder-list'
import { FOLDERS_CHANNELS, type ShellFolders } from './folders'
import { LEAVING_CHANNELS } from './leaving'
import { MEETING_TAB_CHANNELS } from './meeting-tab'
import { NOTICES_CHANNELS } from './notices'
import { OTHER_PCS_CHANNELS } from './other-pcs'
import { PANEL_CHANNELS } from './panels'
import { SELF_PICK_CHANNELS } from './self-pick'
import { SLIDES_CHANNELS } from './slides'
import { UPDATES_CHANNELS } from './updates'

/** The groups of `pelmoriaShell`. To add one, add a file beside this one and a line here. */
const GROUPS = {
  browser: BROWSER_CHANNELS,
  meetingTab: MEETING_TAB_CHANNELS,
  appMirror: APP_MIRROR_CHANNELS,
  approvalPopup: APPROVAL_POPUP_CHANNELS,
  band: BAND_CHANNELS,
  application: APPLICATION_CHANNELS,
  downloads: DOWNLOADS_CHANNELS,
  folderList: FOLDER_LIST_CHANNELS,
  leaving: LEAVING_CHANNELS,
  notices: NOTICES_CHANNELS,
  otherPcs: OTHER_PCS_CHANNELS,
  panels: PANEL_CHANNELS,
  selfPick: SELF_PICK_CHANNELS,
  slides: SLIDES_CHANNELS,
  updates: UPDATES_CHANNELS,
}

/** The channels of `pelmoriaShell`: those of its direct members (`top`) and those of its groups. */
export const SHELL_CHANNELS = { top: FOLDERS_CHANNELS, groups: GROUPS }

type GroupOf<Table> = Table extends Channels<infer Group> ? Group : never
type Groups = { [Name in keyof typeof GROUPS]: GroupOf<(typeof GROUPS)[Name]> }

/**
 * Functions that exist only in windows of the desktop application. Other pages have no shell and hide these actions.
 */
export interface DesktopShell extends ShellFolders, Groups {
  /** The path of a dropped or chosen file on this PC; null for a file that exists only in the page. */
  pathForFile(file: unknown): Promise<string | null>
}
