// One page may show several PCs. Each meeting's calls go to the engine that holds it.
import type { EngineClient } from '@pelmoria/contract'
import { recorderStore } from './store'

const owners = new Map<string, EngineClient>()

export const noteMeetingOwner = (id: string, client: EngineClient) => owners.set(id, client)

export const clientFor = (id: string, fallback: EngineClient): EngineClient => owners.get(id) ?? fallback

/** Compares `call`, since a reconnect replaces the client by a copy with the same `call`. */
export const isOwner = (id: string, client: EngineClient): boolean =>
  clientFor(id, client).call === client.call

export const forgetMeetingsOf = (client: EngineClient) => {
  for (const id of Object.keys(recorderStore.state().records)) {
    if (isOwner(id, client)) recorderStore.forget(id)
  }
}
