import type { Screens } from '../routes/screen'
import { AssistantScreen } from './assistant-screen'
import { ProjectScreen } from './project-screen'
import { SubagentRouteScreen } from './subagent-screen'

/** The screen of each route. One that is seldom opened comes in with `lazy`. */
export const SCREENS: Screens = {
  zun: AssistantScreen,
  session: ProjectScreen,
  subagent: SubagentRouteScreen,
}
