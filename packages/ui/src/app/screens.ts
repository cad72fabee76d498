import { appsScreen } from '../apps/entry'
import { subagentScreen } from '../chat/subagent/entry'
import { automationsScreen } from '../checks/entry'
import { decisionsScreen } from '../decisions/entry'
import { dispatchScreen } from '../dispatch/entry'
import { mapScreen } from '../map/entry'
import { meetingScreen } from '../meetings/entry'
import { officeScreen } from '../office/entry'
import { roomScreen } from '../rooms/entry'
import type { Screens } from '../routes/screen'
import { settingsScreen } from '../settings/entry'
import { vaultScreen } from '../vault/entry'
import { MainChat } from './main-chat'

/** The screen of each route. All but the chats come from their area's `entry.ts` and load on first use. */
export const SCREENS: Screens = {
  zun: MainChat,
  home: () => null, // The sidebar alone.
  session: MainChat,
  subagent: subagentScreen,
  room: roomScreen,
  office: officeScreen,
  settings: settingsScreen,
  apps: appsScreen,
  automations: automationsScreen,
  dispatch: dispatchScreen,
  decisions: decisionsScreen,
  map: mapScreen,
  vault: vaultScreen,
  meeting: meetingScreen,
}
