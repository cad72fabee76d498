import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useMemo } from 'react'
import { usePageStore } from '../../kit'
import { ImageList, type ImageState } from './image-list'

export type ImageWork = ImageState & { list: ImageList }

/** A conversation's generation graphs, kept current. Loads nothing while `sessionKey` is null. */
export const useImage = (
  client: EngineClient,
  sessionKey: string | null,
  { light = false }: { light?: boolean } = {},
): ImageWork => {
  // A reconnect creates a new client object with the same `call`. The list stays, and is read again.
  const { call } = client
  // biome-ignore lint/correctness/useExhaustiveDependencies: `call` stands for the client
  const list = useMemo(() => new ImageList(sessionKey, light), [call, sessionKey, light])
  useEffect(() => list.watch(client), [list, client])
  return { ...usePageStore(list), list }
}
