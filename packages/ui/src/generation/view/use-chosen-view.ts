import type { EngineClient } from '@pelmoria/contract'
import { type RefObject, useEffect, useRef, useState } from 'react'
import type { ViewId } from './make-view'

/**
 * For this long, saved files do not change the person's choice: the last edit of a timeline is reported only after it.
 */
const CHOICE_STANDS_MS = 2000

/**
 * The view that the person has chosen. Where timelines are edited, one that changes brings the editor forward, unless
 * they write in a field of the `screen`.
 */
export const useChosenView = (
  client: EngineClient,
  sessionKey: string,
  editable: boolean,
  screen: RefObject<HTMLElement | null>,
) => {
  const [chosen, setChosen] = useState<ViewId>()
  const chosenAt = useRef(0)
  useEffect(() => {
    if (!editable) return
    return client.onEvent((event) => {
      if (event.type !== 'work.changed' || event.kind !== 'timeline' || event.sessionKey !== sessionKey)
        return
      // Only the other view has fields to write in. A first timeline would bring the editor forward by itself.
      if (screen.current?.querySelector('input:focus, textarea:focus')) setChosen('make')
      else if (Date.now() - chosenAt.current > CHOICE_STANDS_MS) setChosen('edit')
    })
  }, [client, sessionKey, editable, screen])
  const choose = (view: ViewId) => {
    chosenAt.current = Date.now()
    setChosen(view)
  }
  return [chosen, choose] as const
}
