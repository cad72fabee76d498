import { useEffect, useEffectEvent, useRef } from 'react'
import type { ChatContext } from '../../chat'
import type { OpenTab } from '../rail-tab'

/**
 * Opens the tab when the agent has made another file, unless a wide tool is open. Files from the loaded history do not
 * open it.
 */
export const useNewFiles = ({ key, loaded, createdFiles }: ChatContext['state'], open: OpenTab): void => {
  const show = useEffectEvent(open)
  const count = createdFiles.length
  const last = useRef({ key, loaded, count })
  useEffect(() => {
    const before = last.current
    last.current = { key, loaded, count }
    if (before.key === key && before.loaded && loaded && count > before.count) show('wide-open')
  }, [key, loaded, count])
}
