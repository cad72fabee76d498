import type { EngineClient } from '@pelmoria/contract'
import { type RefObject, useRef, useState } from 'react'
import { useSubscription } from '../../kit'
import type { ViewId } from './make-view'

/**
 * A save within this time after the person's choice does not change the view: it is the last edit of the timeline that
 * they have just left.
 */
const CHOICE_STANDS_MS = 2000

/**
 * The view that the person has chosen. When a timeline changes, the editor comes forward, unless the person is writing
 * in a field of the `screen`.
 */
export const useChosenView = (
  client: EngineClient,
  sessionKey: string,
  editable: boolean,
  screen: RefObject<HTMLElement | null>,
) => {
  const [chosen, setChosen] = useState<ViewId>()
  const chosenAt = useRef(0)
  useSubscription(editable ? client.onEvent : undefined, (event) => {
    if (event.type !== 'work.changed' || event.kind !== 'timeline' || event.sessionKey !== sessionKey) return
    // The person is typing in the "make" view. Choose that view, or else a first timeline would open the editor.
    if (screen.current?.querySelector('input:focus, textarea:focus')) setChosen('make')
    else if (Date.now() - chosenAt.current > CHOICE_STANDS_MS) setChosen('edit')
  })
  const choose = (view: ViewId) => {
    chosenAt.current = Date.now()
    setChosen(view)
  }
  return [chosen, choose] as const
}
