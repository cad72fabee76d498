import type { EngineClient } from '@pelmoria/contract'
import { appShown, useApps } from '../../apps'
import { isVideoGraph } from '../is-video-graph'
import { useImage } from '../list/use-image'

export type ChatGraphs = ReturnType<typeof useChatGraphs>

/** What a chat knows of its generation graphs: enough to count them, and to open the right tool. */
export const useChatGraphs = (client: EngineClient, sessionKey: string | null) => {
  const apps = useApps(client)
  const shown = { image: appShown(apps, 'image'), video: appShown(apps, 'video') }
  const work = useImage(client, shown.image || shown.video ? sessionKey : null, { light: true })
  const videos = work.graphs.filter(({ graph }) => isVideoGraph(graph)).length
  return { shown, list: work.list, count: { image: work.graphs.length, video: videos } }
}
