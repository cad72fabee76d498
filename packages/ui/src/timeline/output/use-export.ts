import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { usePageStore } from '../../kit'
import type { TimelineDesk } from '../desk/timeline-desk'
import { ExportStore } from './export-store'

/** The export of a timeline, which goes on without this page. */
export const useExport = (client: EngineClient, sessionKey: string, desk: TimelineDesk) => {
  const [store] = useState(() => new ExportStore(client, sessionKey, desk))
  useEffect(() => client.onEvent(store.hear), [client, store])
  return { shown: usePageStore(store).shown, start: store.start }
}
