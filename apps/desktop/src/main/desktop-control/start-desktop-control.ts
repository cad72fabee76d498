import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import type { Engine, EngineDesktop } from '@pelmoria/engine'
import { type DesktopPlatform, primaryDisplay } from '../platform'
import { bandMaker } from '../windows/band-window'
import { agentDesktopBin } from './agent-desktop-bin'
import { AgentDesktopUpstream } from './agent-desktop-upstream'
import { createBand } from './band'
import type { DesktopControl } from './desktop-control'

interface DesktopControlNeeds {
  platform: DesktopPlatform
  secretOnClipboard(): boolean
  /** Asked only for the band's stop, and so not before the engine is made. */
  engine(): Pick<Engine, 'call'>
}

/** Desktop control with its band. Without the control program there is no `upstream` and no `desktop`. */
export const startDesktopControl = ({ platform, secretOnClipboard, engine }: DesktopControlNeeds) => {
  const { packaged, paths } = platform
  // A development build lies in apps/desktop/dist.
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
        .catch(() => {}) // the band stays, and can be pressed again
    },
  })

  let control: DesktopControl | undefined
  const desktop: EngineDesktop | undefined = upstream && {
    mcp: (key, lease) => control?.mcpFor(key, lease),
    targets: async (key, tool, input) => control?.targets(key, tool, input) ?? null,
    onLease: band.holder,
  }

  return {
    upstream,
    desktop,
    /** Starts the program and reads its tools. Agents that started before have none of them. */
    async loadTools(): Promise<void> {
      if (!upstream) return
      try {
        const { DesktopControl } = await import('./desktop-control')
        control = new DesktopControl(upstream, {
          selfPids: platform.processIds,
          onActing: band.acting,
          bandShown: band.rendered,
          secretOnClipboard,
        })
        await control.start()
      } catch (error) {
        console.error('[pelmoria] desktop tools unavailable', error)
      }
    },
    onEvent(event: EngineEvent): void {
      if (event.type === 'turn.ended') control?.turnEnded(event.sessionKey)
      if (event.type === 'session.removed') control?.turnEnded(event.key)
    },
  }
}
