import type { EngineClient } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import type { ViewId } from './make-view'

/** How long the person's choice stands whatever is saved: the last edit of a timeline is reported only after it. */
const CHOICE_STANDS_MS = 2000

/** The view that the person has chosen. Where timelines are edited, one that changes brings the editor forward. */
export const useChosenView = (client: EngineClient, sessionKey: string, editable: boolean) => {
  const [chosen, setChosen] = useState<ViewId>()
  const chosenAt = useRef(0)
  useEffect(() => {
    if (!editable) return
    return client.onEvent((event) => {
      if (event.type !== 'work.changed' || event.kind !== 'timeline' || event.sessionKey !== sessionKey)
        return
      if (Date.now() - chosenAt.current > CHOICE_STANDS_MS) setChosen('edit')
    })
  }, [client, sessionKey, editable])
  const choose = (view: ViewId) => {
    chosenAt.current = Date.now()
    setChosen(view)
  }
  return [chosen, choose] as const
}
