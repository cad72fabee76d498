import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { followAnswer } from '../../client/follow-answer'
import type { RoomsApi } from '../client/rooms-api'

/** The signed-in person's user id. Undefined until it is known; null if nobody is signed in or it cannot be read. */
export const useMe = (rooms: RoomsApi | undefined, client: EngineClient): string | null | undefined => {
  const [me, setMe] = useState<string | null>()
  useEffect(
    () =>
      rooms &&
      followAnswer(client, { ask: rooms.me, changes: ({ type }) => type === 'auth.changed' }, (state) =>
        setMe(state.problem === undefined ? (state.answer?.userId ?? null) : null),
      ).stop,
    [rooms, client],
  )
  return rooms ? me : null
}
