import { subagentScreen } from '../chat/subagent/entry'
import type { Screens } from '../routes/screen'
import { settingsScreen } from '../settings/entry'
import { AssistantScreen } from './assistant-screen'
import { ProjectScreen } from './project-screen'

/** The screen of each route. All but the chats come from their area's `entry.ts` and load on first use. */
export const SCREENS: Screens = {
  zun: AssistantScreen,
  session: ProjectScreen,
  subagent: subagentScreen,
  settings: settingsScreen,
}
