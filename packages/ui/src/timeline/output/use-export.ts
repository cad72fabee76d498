import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useMemo } from 'react'
import { usePageStore } from '../../kit'
import type { TimelineDesk } from '../desk/timeline-desk'
import { ExportStore } from './export-store'

const stores = new WeakMap<EngineClient, Map<string, ExportStore>>()

/**
 * One store for each timeline that was opened. It stays subscribed, since an export may end while its editor is closed.
 */
const storeOf = (client: EngineClient, sessionKey: string, file: string): ExportStore => {
  const known = stores.get(client) ?? new Map<string, ExportStore>()
  stores.set(client, known)
  const key = `${sessionKey}\n${file}`
  const store = known.get(key) ?? new ExportStore(client, sessionKey, file)
  if (!known.has(key)) client.onEvent(store.handleEvent)
  known.set(key, store)
  return store
}

/** The export of a timeline. It continues when this page closes. */
export const useExport = (client: EngineClient, sessionKey: string, desk: TimelineDesk) => {
  const { name } = desk.state.file
  // A reconnect to another PC creates a new client. It gets a new store, since the end of an export may have been
  // missed meanwhile.
  const store = useMemo(() => storeOf(client, sessionKey, name), [client, sessionKey, name])
  useEffect(() => store.open(), [store])
  return { shown: usePageStore(store).shown, start: () => store.start(desk) }
}
