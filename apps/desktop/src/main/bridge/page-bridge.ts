import {
  type Channel,
  type Channels,
  CONTRACT_VERSION,
  ENGINE_CHANNELS,
  type EngineClient,
  SHELL_CHANNELS,
} from '@pelmoria/contract'
import type { PageChannels } from '../platform'

/** The data that `pageBridge` needs as arguments. */
export const BRIDGE_DATA = { version: CONTRACT_VERSION, engine: ENGINE_CHANNELS, shell: SHELL_CHANNELS }

/**
 * Defines the page's globals: `pelmoria` for the engine and `pelmoriaShell` for the desktop. The function is sent to
 * the page as text, so it can use only its arguments.
 */
export function pageBridge(
  { request, message, on, pathForFile }: PageChannels,
  data: typeof BRIDGE_DATA,
): void {
  const senders = { request, message, push: on }
  const objectOf = <Group>(channels: Channels<Group>): Group => {
    const members = Object.entries<Channel>(channels).map(([member, [kind, name]]) => {
      const send = senders[kind] as PageChannels['message']
      return [member, (...args: unknown[]) => send(name, ...args)]
    })
    return Object.fromEntries(members)
  }

  const engine = objectOf(data.engine)
  const pelmoria = {
    version: data.version,
    call: async (method, params) => {
      const reply = await engine.call({ method, params })
      if ('error' in reply) throw new Error(reply.error)
      return reply.result as never
    },
    onEvent: engine.onEvent,
  } satisfies EngineClient & { version: number }

  const groups = Object.entries(data.shell.groups).map(([name, channels]) => [
    name,
    objectOf<object>(channels),
  ])
  const pelmoriaShell = { ...objectOf(data.shell.top), ...Object.fromEntries(groups), pathForFile }

  Object.assign(globalThis, { pelmoria, pelmoriaShell })
}
