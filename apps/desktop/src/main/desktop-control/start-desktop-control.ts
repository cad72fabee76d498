import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { EngineEvent } from '@pelmoria/contract'
import type { Engine, EngineDesktop } from '@pelmoria/engine'
import { type DesktopPlatform, primaryDisplay } from '../platform'
import { bandMaker } from '../windows/band-window'
import { agentDesktopBin } from './agent-desktop-bin'
import { AgentDesktopUpstream } from './agent-desktop-upstream'
import { createBand } from './band'
import type { DesktopControl } from './desktop-control'

/** How long the first agents wait for the tools. An agent's tools are fixed when it starts. */
const TOOLS_WAIT_MS = 5000

interface DesktopControlNeeds {
  platform: DesktopPlatform
  secretOnClipboard(): boolean
  /** Called only by the band's stop button, when the engine exists. */
  engine(): Pick<Engine, 'call'>
}

/**
 * Prepares desktop control, and the band that is on the screen while an AI controls the desktop. `upstream` and
 * `desktop` are undefined without the control program.
 */
export const startDesktopControl = ({ platform, secretOnClipboard, engine }: DesktopControlNeeds) => {
  const { packaged, paths } = platform
  // In a development build `resources` is apps/desktop/dist.
  const bin = agentDesktopBin({
    packaged,
    resourcesPath: paths.resources,
    appPath: path.dirname(paths.resources),
  })
  const upstream = bin === null ? undefined : new AgentDesktopUpstream(bin)
  platform.onBeforeQuit(() => upstream?.close())

  const band = createBand({
    make: bandMaker(platform),
    area: async () => primaryDisplay(await platform.displays()).workArea,
    stop: (key) => {
      engine()
        .call('session.interrupt', { key })
        .catch(() => {}) // the band stays, so the person can press stop again
    },
  })

  let control: DesktopControl | undefined
  /** Resolves when the tools are loaded or take too long. Undefined before and after that. */
  let toolsLoading: Promise<void> | undefined
  const desktop: EngineDesktop | undefined = upstream && {
    mcp(key, lease) {
      const server = () => control?.mcpFor(key, lease)
      return toolsLoading ? toolsLoading.then(server) : server()
    },
    targets: async (key, tool, input) => control?.targets(key, tool, input) ?? null,
    onLease: band.setHolder,
  }

  const startControl = async (program: AgentDesktopUpstream): Promise<void> => {
    try {
      const { DesktopControl } = await import('./desktop-control')
      control = new DesktopControl(program, {
        selfPids: platform.processIds,
        onActing: band.showApp,
        bandShown: band.rendered,
        secretOnClipboard,
      })
      await control.start()
    } catch (error) {
      console.error('[pelmoria] desktop tools unavailable', error)
    }
  }

  return {
    upstream,
    desktop,
    /** Starts the program and loads its tools, in the background. */
    loadTools(): void {
      if (!upstream) return
      const tooLong = pause(TOOLS_WAIT_MS, undefined, { ref: false })
      toolsLoading = Promise.race([startControl(upstream), tooLong]).then(() => {
        toolsLoading = undefined
      })
    },
    onEvent(event: EngineEvent): void {
      if (event.type === 'turn.ended') control?.turnEnded(event.sessionKey)
      if (event.type === 'session.removed') control?.turnEnded(event.key)
    },
  }
}
