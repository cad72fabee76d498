import { useSubscription } from '../kit'
import type { OpenTab, RailProps } from '../rail'
import { useWork } from '../work-files/use-work'

/** Opens the tab of a conversation's timelines when one changes. Returns whether there are any. */
export const useTimelineOpening = ({ client, chat }: RailProps, listens: boolean, open: OpenTab): boolean => {
  const key = listens ? chat.state.key : null
  const { files } = useWork(client, key, 'timeline')
  useSubscription(client.onEvent, (event) => {
    if (event.type === 'work.changed' && event.kind === 'timeline' && event.sessionKey === key)
      open('own-save')
  })
  return files.length > 0
}
