import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { clientMessageId, type LiveWatch, type RoomLiveEvent } from '@pelmoria/contract'
import type { EngineWorld } from '@pelmoria/engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import type { StandInCloud } from '@pelmoria/stand-ins/cloud'
import { vi } from 'vitest'
import { remotePc } from './remote-pc'

type EventOf<Kind> = Extract<RoomLiveEvent, { kind: Kind }>

/**
 * A PC that is signed in to the account of `email`. Waits until it is registered and knows whether live rooms are on.
 */
export const roomPc = async (
  cloud: StandInCloud,
  email: string,
  { dataDir = tempFolder(), world }: { dataDir?: string; world?: Partial<EngineWorld> } = {},
) => {
  const session = cloud.accounts.session(email)
  writeFileSync(path.join(dataDir, 'pelmoria-session.json'), JSON.stringify(session))
  const pc = remotePc(cloud, { dataDir, world })
  await pc.host.start()
  await vi.waitUntil(() => pc.host.rooms.live?.status().on !== null, { timeout: 25_000, interval: 10 })

  const liveEvents = () => pc.events.flatMap((event) => (event.type === 'rooms.live' ? event.event : []))
  let watches = 0

  const watch = async (what: LiveWatch) => {
    const id = `w${++watches}`
    await pc.call('rooms.live.watch', { watch: id, ...what })
    const events = () => liveEvents().filter((event) => 'watch' in event && event.watch === id)
    const last = <Kind extends RoomLiveEvent['kind']>(kind: Kind) =>
      events().findLast((event): event is EventOf<Kind> => event.kind === kind)
    return { events, last }
  }

  /** Sends a message. `acked` waits until the server has stored or refused it, and returns null or the error. */
  const send = async (roomId: string, body: string, more = {}) => {
    const seen = liveEvents().length
    const { id } = await pc.call('rooms.live.send', { roomId, body, id: clientMessageId(), ...more })
    const verdict = () =>
      liveEvents()
        .slice(seen)
        .find((event): event is EventOf<'acked'> => event.kind === 'acked' && event.id === id)
    return { id, acked: async () => (await vi.waitUntil(verdict, { timeout: 25_000, interval: 10 })).error }
  }

  return { ...pc, userId: session.userId, liveEvents, watch, send }
}
