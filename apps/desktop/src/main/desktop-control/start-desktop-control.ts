import path from 'node:path'
import type { DesktopPlatform } from '../platform'
import { agentDesktopBin } from './agent-desktop-bin'
import { AgentDesktopUpstream } from './agent-desktop-upstream'

interface DesktopControlNeeds {
  platform: DesktopPlatform
}

/** Without the control program there is no `upstream`. */
export const startDesktopControl = ({ platform }: DesktopControlNeeds) => {
  const { resources } = platform.paths
  // A development build lies in apps/desktop/dist.
  const bin = agentDesktopBin({
    packaged: platform.packaged,
    resourcesPath: resources,
    appPath: path.dirname(resources),
  })
  const upstream = bin === null ? undefined : new AgentDesktopUpstream(bin)
  platform.onBeforeQuit(() => upstream?.close())
  return { upstream }
}
