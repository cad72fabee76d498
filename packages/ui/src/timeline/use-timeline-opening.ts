import { useEffect, useEffectEvent } from 'react'
import type { OpenTab, RailProps } from '../rail'
import { useWork } from '../work-files/use-work'

/** Opens the tab of a conversation's timelines when one changes. Returns whether there are any. */
export const useTimelineOpening = ({ client, chat }: RailProps, listens: boolean, open: OpenTab): boolean => {
  const key = listens ? chat.state.key : null
  const { files } = useWork(client, key, 'timeline')
  const openUnless = useEffectEvent(open)
  useEffect(() => {
    if (key === null) return
    return client.onEvent((event) => {
      if (event.type === 'work.changed' && event.kind === 'timeline' && event.sessionKey === key)
        openUnless('own-save')
    })
  }, [client, key])
  return files.length > 0
}
