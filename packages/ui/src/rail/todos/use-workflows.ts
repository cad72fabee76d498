import { useEffect, useEffectEvent, useRef } from 'react'
import { type ChatContext, onOpenWorkflows } from '../../chat'
import { useSubscription } from '../../kit'
import type { OpenTab } from '../rail-tab'

/** Opens the tab when a workflow card of the chat is pressed, and when a new workflow starts. */
export const useOpenTabForWorkflows = ({ state: { key }, view }: ChatContext, open: OpenTab): void => {
  const show = useEffectEvent(open)
  useSubscription(onOpenWorkflows, (sessionKey) => {
    if (sessionKey !== key) return false
    open()
    return true
  })

  /** Undefined until the first view is loaded: workflows that already exist then do not open the tab. */
  const known = useRef<string[]>(undefined)
  const workflows = view?.workflows
  useEffect(() => {
    if (!workflows) return
    const before = known.current
    known.current = workflows.map(({ id }) => id)
    if (before && workflows.some(({ id, status }) => status === 'running' && !before.includes(id)))
      show('wide-open')
  }, [workflows])
}
